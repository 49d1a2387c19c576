/*
 * Decides whether a step may do without a visible page, going from firm rules to guesses. The
 * setting and a demand for the full browser rule it out first, then an explicit headless request
 * allows it, and what remains depends on the tool, the address and the vault.
 */
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { currentSettings } from "#settings/settings-store.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

/**
 * Without an explicit request, these tools alone qualify, and only while the view is closed.
 */
const quietTools = new Set(["search", "navigate", "read_page"]);
/** Pages that show nothing without their scripts or a sign-in. */
const needsScreen = new RegExp(
  "localhost|127\\.0\\.0\\.1|192\\.168\\.|youtube\\.com/watch|youtu\\.be/|netflix\\.com|twitch\\.tv|spotify\\.com|gmail\\.com|mail\\.google\\.com|"
    + "/login|/signin|/checkout|/cart",
);

/** Whether a step can read its page in the background. */
export function canReadInBackground(agent: DockedBrowserAgent, action: AgentAction): boolean {
  const mode = actionText(action, "browserMode");
  if (!currentSettings.getState().allowHeadlessBackgroundBrowser || mode === "full" || agent.browserLaunchMode === "always_full") return false;
  if (action.tool === "headless_browse" || mode === "headless") return true;
  if (agent.viewMode !== "closed" || !quietTools.has(action.tool)) return false;
  const wanted = actionText(action, "url", "query", "target", "text").toLowerCase();
  if (needsScreen.test(wanted)) return false;
  const vaultHosts = agent.vaultEntries.map(({ url }) => parseWebAddress(url ?? "")).filter((address) => address !== null)
    .map((address) => hostOf(address).replace(/^www\./, ""));
  return !wanted || !vaultHosts.some((host) => wanted.includes(host));
}
