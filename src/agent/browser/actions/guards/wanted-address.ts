/*
 * Picks the address by the kind of tool: a search becomes a search address, headless_browse takes
 * either, and other tools use the fields that their facts list as opening something.
 */
import { webSearchAddress } from "#common/net/web-search.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

/** The address that a step is about to open, "" for none. */
export function wantedAddress(action: AgentAction): string {
  if (action.tool === "search") {
    const query = actionText(action, "query", "text", "target").trim();
    return query && webSearchAddress(query);
  }
  if (action.tool === "headless_browse") {
    const input = actionText(action, "url", "query", "target", "text").trim();
    // Empty stays empty, "shop.test/a" is taken as it is, and "tea" or "tea shops" is searched
    // for.
    return /^(?:$|\S+[.:]\S+$)/.test(input) ? input : webSearchAddress(input);
  }
  return actionText(action, ...(factsOfTool(action.tool)?.opens ?? [])).trim();
}
