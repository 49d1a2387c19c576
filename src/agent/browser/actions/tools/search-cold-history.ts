/*
 * Searches older conversation for a query, within the session of this turn and the company at
 * work. Domains cancelled in the session's ledger are handed on as excluded.
 */
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { searchColdHistory as search } from "#conversation/memory/cold-recall.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import type { ToolHandler } from "../tool-step.ts";

export const searchColdHistory: ToolHandler = async ({ agent, action }) => {
  const query = actionText(action, "query", "text", "target").trim();
  if (!query) return 'Please provide a non-empty "query" parameter for search_cold_history.';
  // A blank id falls back to a fixed name, and the same id serves both the search and the ledger,
  // so that the two belong together.
  const sessionId = getTurnSessionId().trim() || "default_session";
  // A limit that is missing, 0 or not a number becomes 5.
  return search({
    sessionId,
    companyEntityId: agent.getActiveProjectIdentityLock().companyEntityId,
    query,
    excludedDomains: getMissionLedger(sessionId).cancelledDomains,
    limit: Number(action.limit) || 5,
  });
};
