import { isLocalDevUrl } from "#common/net/local-server.ts";
import { pause } from "#common/pause.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { awaitBuiltPage } from "./await-built-page.ts";
import { awaitPage, awaitWebContentsId } from "./await-page.ts";
import type { NavigationMethods } from "./navigation-contract.ts";
import { callInPage } from "./script-methods.ts";
import { waitUntilStill } from "./settle-script.ts";

const pollMs = 50;

export function makeSettlingMethods(
  agent: DockedBrowserAgent,
): Pick<NavigationMethods, "waitForNetworkAndDomIdle" | "waitForDomSettle" | "waitForPageFullyLoaded"> {
  return {
    async waitForNetworkAndDomIdle(options = {}) {
      if (agent.viewMode === "chrome") return agent.waitForRealChromeIdle();
      const tab = agent.tabs.find(({ id }) => id === agent.activeTabId);
      if (!tab?.url && !tab?.adopt) return;
      const page = await awaitPage(agent, tab.id);
      if (!page) return;
      const isLocal = isLocalDevUrl(page.getURL());
      const { timeoutMs = isLocal ? 8000 : 4000, domQuietMs = 350 } = options;
      const deadline = performance.now() + timeoutMs;
      const request = { webContentsId: await awaitWebContentsId(page), timeoutMs, quietWindowMs: domQuietMs };
      const settle = () => agent.waitForDomSettle(isLocal ? 2200 : 1200, domQuietMs);
      let isReplaced = false;
      const noteNewPage = () => void (isReplaced = true);
      page.addEventListener("did-navigate", noteNewPage);
      await Promise.all([settle(), getShellBridge()?.browserWaitNetworkIdle?.(request).catch(() => {})]);
      page.removeEventListener("did-navigate", noteNewPage);
      // Some pages never stop loading. They get this time once, not with every wait.
      const leftMs = Math.min(deadline - performance.now(), 5000);
      const isLoading = page.isLoading() && leftMs > 0;
      if (isLoading) await agent.waitForPageFullyLoaded(leftMs, 250);
      if (isLoading || isReplaced) await settle();
      // A look at what leads there may have taken all of the time.
      if (!agent.isWebviewChallengeScreen()) await awaitBuiltPage(agent, page.isLoading());
      agent.updateTabUrlAndTitle(tab.id, page.getURL(), page.getTitle());
      // What was done has opened another page.
      if (tab.id !== agent.activeTabId) return agent.waitForNetworkAndDomIdle(options);
      await agent.scanTabAccount(tab.id);
    },

    async waitForDomSettle(longestMs = 900, shortestMs = 120) {
      if (agent.isWebviewChallengeScreen()) return pause(Math.min(450, longestMs));
      const limit = { timeoutMs: Math.max(3000, longestMs + 2000) };
      const answer = await callInPage(agent, waitUntilStill, [longestMs, shortestMs], limit);
      if (!answer.ok) await pause(Math.min(250, longestMs));
    },

    async waitForPageFullyLoaded(longestMs, pauseMs) {
      if (agent.viewMode === "chrome") return agent.waitForRealChromeIdle();
      const deadline = performance.now() + longestMs;
      while (agent.getActiveWebview()?.isLoading() && performance.now() < deadline) await pause(pollMs);
      await pause(Math.min(pauseMs, Math.max(0, deadline - performance.now())));
    },
  };
}
