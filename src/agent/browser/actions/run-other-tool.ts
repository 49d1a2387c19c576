import { runExtendedAgentTool } from "#agent/tools/extended-tools.ts";
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { searchColdHistory } from "#conversation/memory/cold-recall.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { describeActivityLog } from "../core/activity-log.ts";
import type { ToolStep } from "./tool-step.ts";

/** The tools that need no page. */
export async function runOtherTool({ agent, action, signal }: ToolStep): Promise<string> {
  if (action.tool === "get_activity_log") return describeActivityLog(agent.activityLog);
  if (action.tool === "search_cold_history") {
    const query = actionText(action, "query", "text", "target").trim();
    if (!query) return 'Please provide a non-empty "query" parameter for search_cold_history.';
    const sessionId = getTurnSessionId().trim() || "default_session";
    return searchColdHistory({
      sessionId,
      companyEntityId: agent.getActiveProjectIdentityLock()?.companyEntityId,
      query,
      excludedDomains: getMissionLedger(sessionId).cancelledDomains,
      limit: Number(action.limit) || 5,
    });
  }
  const result = await runExtendedAgentTool(action, {
    getCurrentUrl: () => agent.currentUrl,
    getCurrentTitle: () => agent.currentTitle,
    logActivity: agent.logActivity,
    signal,
  });
  return result ?? `Unknown browser tool: ${action.tool}`;
}
