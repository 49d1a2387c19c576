import { impliesWebSearchIntent } from "#conversation/intent/request-cues.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { TurnRun } from "../turn-run.ts";

/** What is longer is no question for a search engine, and may be private. */
const longestQuery = 200;

/** The web search that the owner asked for, or that the reply claims, where the model has done nothing at all. */
export function missingSearch(run: TurnRun, assistantReplyText: string): AgentAction[] {
  const canBrowse = getShellBridge()?.execInWebviewIsolated777 !== undefined;
  const query = run.isOwnersPrompt ? run.ownersWords : "";
  if (!canBrowse || run.stepLog.length > 0 || query.length > longestQuery) return [];
  return impliesWebSearchIntent({ userPrompt: query, assistantReplyText }) ? [{ tool: "search", query }] : [];
}
