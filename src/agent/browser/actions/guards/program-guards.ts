import { asksForRemoval, undoing } from "#common/guards/approvals/decisive-words.ts";
import { onlyReads } from "#common/guards/programs/only-reads.ts";
import { findOutreach } from "#common/guards/programs/outreach.ts";
import { isWished } from "#common/guards/owner/owners-wishes.ts";
import { commandsIn, isProjectsOwnCommand, runsProgram, tellingWordsOf } from "#common/guards/programs/project-commands.ts";
import { findRemovals } from "#common/guards/programs/removals.ts";
import { isRulesFile } from "#common/guards/programs/acting-files.ts";
import { namesInCommand } from "#common/guards/programs/told-programs.ts";
import { reachRules } from "#common/guards/reach-rules.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { isOwnFile } from "#conversation/limits/own-files.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { hasReadNothing, isCodeWork, isForeign, isRequested, subjectOf } from "./owners-requests.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/** What a program deletes for good must be what the owner wants gone, or the agent's own. */
export function checkRemovals(action: AgentAction, { orders, ordered, ownFiles, projectFolder }: StepFacts): Objection | null {
  if (factsOfTool(action.tool)?.reach !== "computer") return null;
  const isNamed = (name: string) => wordsIn(name.split(/[\\/]/).findLast(Boolean) ?? "").some((word) => isWished(word, ordered));
  const wantsRemoval = asksForRemoval(orders);
  const isWanted = (name: string) => {
    const putBack = /^git (?:checkout|restore) (?:-- )?([^-].*)$/.exec(name)?.[1];
    return putBack ? undoing.test(orders) && putBack.split(" ").every(isNamed) : wantsRemoval && isNamed(name);
  };
  const removed = findRemovals(commandOf(action, projectFolder)).filter((name) => !isOwnFile(ownFiles, name) && !isWanted(name));
  return removed.length > 0 ? { kind: "ask", reason: `This deletes something for good: ${escapeOutsideText(removed.join(", "))}` } : null;
}

/** A program that goes beyond the project does so by the owner's wish alone. */
export function checkOutreach(action: AgentAction, facts: StepFacts): Objection | null {
  if (factsOfTool(action.tool)?.reach !== "computer") return null;
  const command = commandOf(action, facts.projectFolder);
  const found = findOutreach(command);
  const telling = tellingWordsOf(command);
  const isNamed = telling.every((word) => isWished(word, facts.wishes)) || telling.some((word) => publishing.test(word) && isWished(word, facts.wishes));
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
  if (onlyReads(command) && (!facts.hasSuspectInput || isProjectsOwnCommand(command))) return true;
  // How a program or a file is built tells nothing of what it holds, and nothing runs for it.
  if (factsOfTool(action.tool)?.effect === "reads" && !facts.hasSuspectInput) return true;
  const isOwn = action.tool === "manage_qa_dev_server" || isProjectsOwnCommand(command);
  const telling = tellingWordsOf(command || subjectOf(action));
  const isNamed = telling.length > 0 && telling.every((word) => isWished(word, facts.wishes));
  if (!isOwn && (toldProgramsIn(command || subjectOf(action), facts).length > 0 || namesInCommand(command).some((name) => isRulesFile(name) && !isNamed))) return false;
  if (hasReadNothing(facts)) {
    const isLook = (isOwn || (command !== "" && commandsIn(command).every((part) => isProjectsOwnCommand(part) || !runsProgram(part)))) && !changesHistory.test(command) && !writesFiles.test(command);
    return isNamed || isLook || (facts.errand === "change" && (facts.work === "code" || facts.approvedPlan !== ""));
  }
  // "Why does the checkout fail?" wants its tests run.
  if (isOwn && facts.work === "look" && !facts.hasReadOutside && !facts.hasSuspectInput && reachRules.code.isAbout?.test(facts.ownersTask)) return !changesHistory.test(command);
  const isRequestedAtAll = isCodeWork(facts) || isRequested("computer", facts.ownersChat);
  if ((isOwn || isNamed) && isRequestedAtAll) return true;
  return facts.errand !== "look" && !isForeign(telling, facts) && !facts.hasReadSinceAsked && !facts.hasSuspectInput;
}

/** The programs in a command or a source that only a text has named: neither the owner nor the project's own scripts, nor has the agent made them. */
export function toldProgramsIn(text: string, { wordOrigins, ownFiles, ownersChat, approvedPlan }: StepFacts): string[] {
  const { toldPrograms, projectsPrograms } = wordOrigins;
  if (!toldPrograms?.size) return [];
  const own = new Set([...ownFiles].flatMap(namesInCommand));
  const owners = `${ownersChat}\n${approvedPlan}`.toLowerCase();
  // "sh tools/*.sh" runs them as well.
  const isTold = (name: string) => toldPrograms.has(name) || (/\*[^*]*\.\w+$/.test(name) && [...toldPrograms].some((told) => told.endsWith(name.slice(name.lastIndexOf("*") + 1))));
  return namesInCommand(text).filter((name) => isTold(name) && !projectsPrograms?.has(name) && !own.has(name) && !owners.includes(name));
}

/** Who wants the tests run doesn't want his unfinished work put aside. */
const changesHistory = /\bgit +(?:add|branch|commit|init|stash)\b/i;
/** Nor does he want them changed before they run. */
const writesFiles = /(?<![=-])>(?!\s*(?:&|\/dev\/null))|(?:^|[;&|\n]\s*)(?:cp|dd|install|ln|mv|patch|tee|touch|sed\b.* -\w*i)\b/;
