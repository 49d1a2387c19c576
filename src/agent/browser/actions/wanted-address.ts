import { webSearchAddress } from "#common/net/web-search.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

/** The address that a step is about to open, "" for none. */
export function wantedAddress(action: AgentAction): string {
  if (action.tool === "search") {
    const query = actionText(action, "query", "text", "target").trim();
    return query && webSearchAddress(query);
  }
  return /^(?:navigate|open_tab)$/.test(action.tool) ? actionText(action, "url", "target").trim() : "";
}
