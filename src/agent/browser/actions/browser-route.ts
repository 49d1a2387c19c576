import { plainSearchAddress } from "#common/net/web-search.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { readCachedPage } from "../snapshot/headless-reading.ts";
import { isAppInFront } from "../snapshot/read-app.ts";
import type { ToolAnswer } from "./step-result.ts";
import { withPage, type ToolStep } from "./tool-step.ts";
import { wantedAddress } from "./guards/wanted-address.ts";

/** All that they do is to show a page. */
const arrivingTools = new Set(["navigate", "search", "open_tab", "read_page", "headless_browse"]);

/** Where they have their words. In the background the web is searched on another page than on screen. */
const searchingTools = new Map([
  ["search", ["query", "text", "target"]],
  ["headless_browse", ["url", "query", "target", "text"]],
]);

/**
 * Brings the step to the browser that it is for: the docked one, or the owner's real Chrome. Gives what the model reads
 * where nothing is left to do there, else null.
 */
export async function enterBrowser(step: ToolStep): Promise<string | null> {
  const { agent, action, signal } = step;
  const { tool } = action;
  const wanted = actionText(action, "browser", "targetBrowser").trim().toLowerCase();
  const url = arrivingTools.has(tool) ? wantedAddress(action) : "";
  if (agent.viewMode === "chrome") {
    if (wanted === "docked") await agent.detachToDockedKeepingRealChrome();
    else if (url) {
      const { returnedFromChrome, preservedUrlAlreadyAtTarget } = await agent.maybeReturnFromChromeToDockedForTarget(url, tool, wanted || undefined);
      signal.throwIfAborted();
      if (returnedFromChrome && preservedUrlAlreadyAtTarget) {
        return withPage(step, `✅ Returned from Real Google Chrome to the preserved docked tab (${agent.currentUrl}).`);
      }
    }
    return null;
  }
  if (wanted !== "chrome" || tool === "open_real_chrome") return null;
  if (url) {
    const accountEmail = actionText(action, "accountEmail");
    const opened = await agent.escalateToRealChromeSession({ url, reason: "the step asks for it", signal, ...(accountEmail && { accountEmail }) });
    return opened ?? `❌ ${url} could not be opened in real Chrome: ${agent.realChromeProblem} Go on in the docked browser.`;
  }
  if (await agent.focusRealChromeTarget()) return null;
  return '⚠️ Real Chrome is not open. Open it first, with "open_real_chrome" and an address.';
}

/** Does the step without a page on screen. */
export async function readInBackground({ agent, action, signal }: Pick<ToolStep, "agent" | "action" | "signal">): Promise<ToolAnswer> {
  const words = searchingTools.get(action.tool);
  const input = words ? actionText(action, ...words).trim() : wantedAddress(action);
  // The page in the closed dock may be signed in, and what has just been read needn't be fetched again.
  const isAtHand = isAppInFront(agent) || readCachedPage(agent) !== null || agent.getActiveWebview()?.getURL() === agent.currentUrl;
  if (!input && isAtHand) return agent.readPageSnapshot();
  if (!input && !agent.currentUrl) return "⚠️ No page is open. Navigate to an address first.";
  // "Node.js" is searched for as well, and an address isn't opened that was judged as the words of a search.
  const place = action.tool === "search" && input ? plainSearchAddress(input) : input || agent.currentUrl;
  const { snapshot, isOpened } = await agent.runHeadlessBrowser(place, signal);
  signal.throwIfAborted();
  if (!isOpened) {
    agent.logActivity(action.tool, `Could not open ${input || agent.currentUrl}`, { status: "failed" });
    return { outcome: "failed", text: snapshot };
  }
  agent.logActivity(action.tool, `Read ${agent.currentTitle || agent.currentUrl} in the background`);
  return snapshot;
}

/** What was read in the background isn't what the dock shows yet. */
export async function showPageReadInBackground({ agent, signal }: ToolStep): Promise<void> {
  const { currentUrl, lastHeadlessSnapshot } = agent;
  if (!currentUrl || lastHeadlessSnapshot?.url !== currentUrl || agent.getActiveWebview()?.getURL() === currentUrl) return;
  // The tab in front may be the owner's, or another company's.
  await agent.navigateToUrl(currentUrl, { signal });
}
