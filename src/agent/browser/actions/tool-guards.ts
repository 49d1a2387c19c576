/*
 * Judges an action against the facts of its step and gives null where nothing speaks against it,
 * or an objection that refuses it or asks the owner. Which checks apply hangs on what the tool
 * table says of the tool: its reach, its use of files, or its being the MCP caller. The file and
 * MCP checks get a decision from elsewhere and turn it into an objection through one shared
 * helper. The checks for deletions and outreach instead read the command, with the project's
 * folder shortened, and compare it with what the owner has asked for. No state is kept between
 * calls.
 */
import { decisivePatterns, removalRequest } from "#common/guards/approvals/decisive-words.ts";
import { ordersIn } from "#common/guards/approvals/mutation-approval.ts";
import { isWished, wishesIn } from "#common/guards/owners-wishes.ts";
import { reachRules } from "#common/guards/reach-rules.ts";
import { findOutreach } from "#common/guards/outreach.ts";
import { tellingWordsOf } from "#common/guards/project-commands.ts";
import { findRemovals } from "#common/guards/removals.ts";
import type { PreToolUseDecision } from "#common/guards/scope/clean-room-guards.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { checkCardScopeFileAccess } from "#conversation/limits/card-scope-lock.ts";
import { isOwnFile } from "#conversation/limits/own-files.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { checkCleanRoomPathWall, checkMcpToolPreUse } from "#conversation/limits/xray-mode.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/**
 * A bot that isn't allowed is stopped only where the tool has a reach and the rule of that reach
 * is privileged. A tool without a reach passes here.
 */
export function checkBotSandbox({ tool }: AgentAction, { bot }: StepFacts): Objection | null {
  const reach = factsOfTool(tool)?.reach;
  if (bot.allowed || !reach || !reachRules[reach].isPrivileged) return null;
  const summary = `Runtime Sandbox Blocked ${tool} for "${bot.botName}"`;
  // The bot's own reason is what is read, if there is one; the summary stays the same either way.
  return { kind: "refuse", text: bot.reason ?? `${summary}.`, summary };
}

export function checkFiles(action: AgentAction, { cardLocks }: StepFacts): Objection | null {
  const use = factsOfTool(action.tool)?.files;
  if (!use) return null;
  const path = actionText(action, "filePath");
  // The wall is tested for reading too, the card locks only for other uses: with two locks, a tool
  // that reads gets one decision and a tool that writes gets three.
  const decisions = [checkCleanRoomPathWall(path), ...(use === "reads" ? [] : cardLocks.map((lock) => checkCardScopeFileAccess(path, lock)))];
  // A denial wins over a question wherever it stands in the list, so a lock that only asks can't
  // hide one that denies.
  const denied = decisions.find(({ decision }) => decision === "deny");
  return verdictOf(denied ?? decisions.find(({ decision }) => decision === "ask"));
}

/** What a program deletes for good must be what the owner wants gone, or the agent's own. */
export function checkRemovals(action: AgentAction, { ownersTask, ownFiles, projectFolder }: StepFacts): Objection | null {
  if (factsOfTool(action.tool)?.reach !== "computer") return null;
  const asked = ordersIn(ownersTask).join("\n").toLowerCase();
  // Words of the orders count as wishes only if the orders ask for a removal. Otherwise the set
  // stays empty, and a file that was merely mentioned isn't taken as one to delete.
  const wishes = new Set(decisivePatterns.remove.test(asked) || removalRequest.test(asked) ? wordsIn(asked) : []);
  // Only the last part of a path that isn't empty counts: "src/old/" is judged by "old", not by
  // "src". One wished word in it is enough.
  const isWanted = (name: string) => wordsIn(name.split(/[\\/]/).findLast(Boolean) ?? "").some((word) => isWished(word, wishes));
  const removed = findRemovals(commandOf(action, projectFolder)).filter((name) => !isOwnFile(ownFiles, name) && !isWanted(name));
  return removed.length > 0 ? { kind: "ask", reason: `This deletes something for good: ${escapeOutsideText(removed.join(", "))}` } : null;
}

/** A program that goes beyond the project does so by the owner's wish alone. */
export function checkOutreach(action: AgentAction, { ownersChat, ownersWords, projectFolder }: StepFacts): Objection | null {
  if (factsOfTool(action.tool)?.reach !== "computer") return null;
  const command = commandOf(action, projectFolder);
  const found = findOutreach(command);
  // Without words of the owner for this step, the chat is left out as well.
  const wishes = wishesIn(ownersWords && ownersChat, ownersWords);
  const telling = tellingWordsOf(command);
  // A wished publishing word is enough by itself: if the telling words were "push" and "origin", a
  // wish for "push" would do.
  const isNamed = telling.every((word) => isWished(word, wishes)) || telling.some((word) => publishing.test(word) && isWished(word, wishes));
  return found && !isNamed ? { kind: "ask", reason: `This command reaches ${found}.`, settles: `reaching out: ${command}` } : null;
}

const publishing = /^(?:push|publish|deploy|release|upload)$/;

/** As it reads from within the project. */
export function commandOf(action: AgentAction, projectFolder: string): string {
  const command = actionText(action, "command");
  // With the folder "/work/app", "/work/app/dist" becomes "./dist". An empty folder must be left
  // out, since replacing an empty text would put a dot between all characters.
  return projectFolder ? command.replaceAll(projectFolder, ".") : command;
}

export function checkMcpTool(action: AgentAction): Objection | null {
  if (action.tool !== "mcp_call_tool") return null;
  return verdictOf(checkMcpToolPreUse(actionText(action, "mcpTool", "target", "query"), action.mcpArgs ?? action.apiPayload ?? {}));
}

/**
 * No decision and "allow" both mean no objection. Whatever is neither "allow" nor "ask" becomes a
 * refusal, with the reason as its text.
 */
function verdictOf(decision: PreToolUseDecision | undefined): Objection | null {
  if (!decision || decision.decision === "allow") return null;
  return decision.decision === "ask" ? { kind: "ask", reason: decision.reason } : { kind: "refuse", text: decision.reason };
}
