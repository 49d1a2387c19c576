import type { PreToolUseDecision } from "#common/guards/scope/clean-room-guards.ts";
import { checkCardScopeFileAccess } from "#conversation/limits/card-scope-lock.ts";
import { checkCleanRoomPathWall, checkMcpToolPreUse } from "#conversation/limits/xray-mode.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { riskOf } from "./tool-risks.ts";

export function checkBotSandbox({ tool }: AgentAction, { bot }: StepFacts): Objection | null {
  if (bot.allowed || !riskOf(tool)?.isPrivileged) return null;
  const summary = `Runtime Sandbox Blocked ${tool} for "${bot.botName}"`;
  return { kind: "refuse", text: bot.reason ?? `${summary}.`, summary };
}

const editingTools = new Set(["write_code_file", "apply_surgical_edit", "run_vyra_coder_milestone"]);
const fileTools = new Set([...editingTools, "read_code_range", "read_project_file", "read_project_plan"]);

export function checkFiles(action: AgentAction): Objection | null {
  if (!fileTools.has(action.tool)) return null;
  const paths = ["filePath", "path", "file", "targetPath", "target"].map((name) => actionText(action, name)).filter(Boolean);
  const decisions = paths.flatMap((path) => [
    checkCleanRoomPathWall(path),
    ...(editingTools.has(action.tool) ? [checkCardScopeFileAccess(path)] : []),
  ]);
  const denied = decisions.find(({ decision }) => decision === "deny");
  return verdictOf(denied ?? decisions.find(({ decision }) => decision === "ask"));
}

export function checkMcpTool(action: AgentAction): Objection | null {
  if (action.tool !== "mcp_call_tool") return null;
  return verdictOf(checkMcpToolPreUse(actionText(action, "mcpTool", "target", "query"), action.mcpArgs ?? action.apiPayload ?? {}));
}

function verdictOf(decision: PreToolUseDecision | undefined): Objection | null {
  if (!decision || decision.decision === "allow") return null;
  return decision.decision === "ask" ? { kind: "ask", reason: decision.reason } : { kind: "refuse", text: decision.reason };
}
