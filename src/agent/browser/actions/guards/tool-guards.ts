/*
 * Lets three sorts of limits object to a step: a bot's sandbox, the walls around file paths, and
 * the check of MCP calls. Each exported check stands by itself and gives null where it has nothing
 * against the step. What the file and MCP limits decide goes through verdictOf, which turns "ask"
 * and "deny" into an objection; the sandbox builds its refusal itself.
 */
import { reachRules } from "#common/guards/reach-rules.ts";
import type { PreToolUseDecision } from "#common/guards/scope/clean-room-guards.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { checkCardScopeFileAccess } from "#conversation/limits/card-scope-lock.ts";
import { checkCleanRoomPathWall, checkMcpToolPreUse } from "#conversation/limits/xray-mode.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { isDocumentAlone } from "../document-alone.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

export function checkBotSandbox(action: AgentAction, { bot, hasProject }: StepFacts): Objection | null {
  const { tool } = action;
  const reach = factsOfTool(tool)?.reach;
  if (bot.allowed || isDocumentAlone(action, hasProject) || !reach || !reachRules[reach].isPrivileged) return null;
  const summary = `Runtime Sandbox Blocked ${tool} for "${bot.botName}"`;
  return { kind: "refuse", text: bot.reason ?? `${summary}.`, summary };
}

export function checkFiles(action: AgentAction, { cardLock }: StepFacts): Objection | null {
  const use = factsOfTool(action.tool)?.files;
  if (!use) return checkCommand(actionText(action, "command"));
  const path = actionText(action, "filePath");
  // Reading skips the card's lock. A "deny" from either check outranks an "ask" from the other,
  // and between equals the path wall's comes first, so its reason is the one given.
  const decisions = [checkCleanRoomPathWall(path), ...(use === "reads" ? [] : [checkCardScopeFileAccess(path, cardLock)])];
  const denied = decisions.find(({ decision }) => decision === "deny");
  return verdictOf(denied ?? decisions.find(({ decision }) => decision === "ask"));
}

/** A program that prints a file shows it as well. */
function checkCommand(command: string): Objection | null {
  // Quotes, pipes, redirects and "=" part the words as spaces do: `cat "src/a.ts">out` gives cat,
  // src/a.ts and out, each checked as a path.
  const words = command.match(/[^\s"'`;|&<>()=]+/g) ?? [];
  return verdictOf(words.map((word) => checkCleanRoomPathWall(word)).find(({ decision }) => decision === "deny"));
}

export function checkMcpTool(action: AgentAction): Objection | null {
  if (action.tool !== "mcp_call_tool") return null;
  return verdictOf(checkMcpToolPreUse(actionText(action, "mcpTool", "target", "query"), action.mcpArgs ?? action.apiPayload ?? {}));
}

function verdictOf(decision: PreToolUseDecision | undefined): Objection | null {
  if (!decision || decision.decision === "allow") return null;
  return decision.decision === "ask" ? { kind: "ask", reason: decision.reason } : { kind: "refuse", text: decision.reason };
}
