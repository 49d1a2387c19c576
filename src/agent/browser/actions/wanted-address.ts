import { webSearchAddress } from "#common/net/web-search.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

/** They open an address if they are given one. */
const openingTools = new Set(["read_page", "login", "open_headed_browser", "switch_to_headed", "open_real_chrome"]);

/** The address that a step is about to open, "" for none. */
export function wantedAddress(action: AgentAction): string {
  if (action.tool === "search") {
    const query = actionText(action, "query", "text", "target").trim();
    return query && webSearchAddress(query);
  }
  if (action.tool === "headless_browse") {
    const input = actionText(action, "url", "query", "target", "text").trim();
    return /^(?:$|\S+[.:]\S+$)/.test(input) ? input : webSearchAddress(input);
  }
  if (/^(?:navigate|open_tab)$/.test(action.tool)) return actionText(action, "url", "target").trim();
  return openingTools.has(action.tool) ? actionText(action, "url").trim() : "";
}
