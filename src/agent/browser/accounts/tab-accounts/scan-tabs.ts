/*
 * Asks open tabs which account they show and passes the answers on. The scan of one tab first
 * brings its address and title up to date, then runs the reader in the page under a time limit and
 * hands the signals to syncPassiveTabAccountSignals. The scan of all tabs runs these side by side,
 * and one failure does not stop the others.
 */
import { noteSignedIn } from "../../actions/guards/known-accounts.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { callInTab } from "../../page/call-in-tab.ts";
import { isLocalOrInternalUrl } from "../account-addresses.ts";
import type { TabAccountMethods } from "./tab-accounts-contract.ts";

const usualLimitMs = 300;
const [shortestLimitMs, longestLimitMs] = [50, 2000];

export function makeTabScanMethods(
  agent: DockedBrowserAgent,
): Pick<TabAccountMethods, "preflightScanAllOpenTabs" | "scanTabAccount"> {
  return {
    async preflightScanAllOpenTabs(timeoutMs) {
      await Promise.allSettled(agent.tabs.map(({ id }) => agent.scanTabAccount(id, timeoutMs)));
    },

    async scanTabAccount(tabId, timeoutMs) {
      const tab = agent.tabs.find(({ id }) => id === tabId);
      if (!tab || agent.viewMode === "chrome") return;
      const page = agent.tabWebviews.get(tabId);
      const liveUrl = page?.getURL();
      // A view that has no address yet, or a blank one, must not overwrite the address that the
      // tab is meant for.
      const url = liveUrl && liveUrl !== "about:blank" ? liveUrl : tab.url;
      const title = page?.getTitle() || tab.title;
      agent.updateTabUrlAndTitle(tabId, url, title);
      if (!page || agent.pageDialogs.has(tabId) || agent.isWebviewChallengeScreen(page)) return;
      if (isLocalOrInternalUrl(url)) return agent.syncPassiveTabAccountSignals(tabId, []);
      // Zero or nothing gives 300 ms, 10 becomes 50 and 5000 becomes 2000.
      const limitMs = Math.min(Math.max(Math.round(timeoutMs || usualLimitMs), shortestLimitMs), longestLimitMs);
      const answer = await callInTab(page, "readAccountOnArrival", [], limitMs);
      // What another page said of itself is no news of this one.
      if (!answer.ok || !answer.value || page.getURL() !== liveUrl) return;
      if (answer.value.isSignedIn) noteSignedIn(url);
      const shownTitle = answer.value.title.trim() || title;
      agent.updateTabUrlAndTitle(tabId, url, shownTitle);
      agent.syncPassiveTabAccountSignals(tabId, answer.value.signals, shownTitle);
    },
  };
}
