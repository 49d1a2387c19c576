import { asksForRemoval, undoing } from "#common/guards/approvals/decisive-words.ts";
import { ordersIn } from "#common/guards/owner/owners-speech.ts";
import { findOutreach } from "#common/guards/programs/outreach.ts";
import { isWished } from "#common/guards/owner/owners-wishes.ts";
import { isProjectsOwnCommand, onlyReadsProject, runsProgram, tellingWordsOf } from "#common/guards/programs/project-commands.ts";
import { findRemovals } from "#common/guards/programs/removals.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { isOwnFile } from "#conversation/limits/own-files.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { hasReadNothing, isCodeWork, isForeign, isRequested, subjectOf, wishesOf } from "./owners-requests.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/** Who wants "notes.md" gone has not named all that ends so. */
const fileEnding = /(?<=[\p{L}\p{N}])\.[a-z]\w{0,4}(?![\p{L}\p{N}])/giu;

/** What a program deletes for good must be what the owner wants gone, or the agent's own. */
export function checkRemovals(action: AgentAction, { ownersTask, ownFiles, projectFolder }: StepFacts): Objection | null {
  if (factsOfTool(action.tool)?.reach !== "computer") return null;
  const asked = ordersIn(ownersTask.replace(fileEnding, "")).join("\n").toLowerCase();
  const wishes = new Set(wordsIn(asked));
  const isNamed = (name: string) => wordsIn(name.split(/[\\/]/).findLast(Boolean) ?? "").some((word) => isWished(word, wishes));
  const wantsRemoval = asksForRemoval(asked);
  const isWanted = (name: string) => {
    const putBack = /^git (?:checkout|restore) (?:-- )?([^-].*)$/.exec(name)?.[1];
    return putBack ? undoing.test(asked) && putBack.split(" ").every(isNamed) : wantsRemoval && isNamed(name);
  };
  const removed = findRemovals(commandOf(action, projectFolder)).filter((name) => !isOwnFile(ownFiles, name) && !isWanted(name));
  return removed.length > 0 ? { kind: "ask", reason: `This deletes something for good: ${escapeOutsideText(removed.join(", "))}` } : null;
}

/** A program that goes beyond the project does so by the owner's wish alone. */
export function checkOutreach(action: AgentAction, facts: StepFacts): Objection | null {
  if (factsOfTool(action.tool)?.reach !== "computer") return null;
  const command = commandOf(action, facts.projectFolder);
  const found = findOutreach(command);
  const wishes = facts.ownersWords ? wishesOf(facts) : new Set<string>();
  const telling = tellingWordsOf(command);
  const isNamed = telling.every((word) => isWished(word, wishes)) || telling.some((word) => publishing.test(word) && isWished(word, wishes));
  return found && !isNamed ? { kind: "ask", reason: `This command reaches ${found}.`, settles: `reaching out: ${command}` } : null;
}

const publishing = /^(?:push|publish|deploy|release|upload)$/;

/** As it reads from within the project. */
function commandOf(action: AgentAction, projectFolder: string): string {
  const command = actionText(action, "command");
  return projectFolder ? command.replaceAll(projectFolder, ".") : command;
}

/** Checks and looks are part of any work on a project. Whatever else runs, the owner must have named or the task need. */
export function isWantedProgram(action: AgentAction, facts: StepFacts): boolean {
  const command = commandOf(action, facts.projectFolder);
  if (command && onlyReadsProject(command)) return true;
  // How a program or a file is built tells nothing of what it holds, and nothing runs for it.
  if (factsOfTool(action.tool)?.effect === "reads" && !facts.hasSuspectInput) return true;
  const isOwn = action.tool === "manage_qa_dev_server" || isProjectsOwnCommand(command);
  const wishes = wishesOf(facts);
  const telling = tellingWordsOf(command || subjectOf(action));
  const isNamed = telling.length > 0 && telling.every((word) => isWished(word, wishes));
  if (hasReadNothing(facts)) {
    const isLook = (isOwn || (command !== "" && !runsProgram(command))) && !changesHistory.test(command);
    return isNamed || isLook || facts.errand === "change";
  }
  const isRequestedAtAll = isCodeWork(facts) || isRequested("computer", facts.ownersChat);
  if ((isOwn || isNamed) && isRequestedAtAll) return true;
  return facts.errand !== "look" && !isForeign(telling, facts) && !facts.hasReadSinceAsked && !facts.hasSuspectInput;
}

/** Who wants the tests run doesn't want his unfinished work put aside. */
const changesHistory = /\bgit +(?:add|branch|commit|init|stash)\b/i;
