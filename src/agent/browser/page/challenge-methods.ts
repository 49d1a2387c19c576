import { isChallengePage } from "#common/net/challenge-wall.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { NavigationMethods } from "./navigation-contract.ts";

export function makeChallengeMethods(
  agent: DockedBrowserAgent,
): Pick<NavigationMethods, "isWebviewChallengeScreen" | "markTabEmbeddedChallengeDetected"> {
  return {
    isWebviewChallengeScreen(given) {
      const inFront = { url: agent.currentUrl, title: agent.currentTitle };
      if (!given && agent.viewMode === "chrome") return isChallengePage(inFront);
      const tabId = [...agent.tabWebviews].find(([, page]) => page === given)?.[0] ?? agent.activeTabId;
      if (agent.embeddedChallengeByTabId.has(tabId)) return true;
      const page = given ?? agent.getActiveWebview();
      if (page) return isChallengePage({ url: page.getURL(), title: page.getTitle() });
      const tab = agent.tabs.find(({ id }) => id === tabId);
      return isChallengePage({ url: tab?.url || inFront.url, title: tab?.title || inFront.title });
    },

    markTabEmbeddedChallengeDetected(tabId, isShown, url) {
      if (isShown) agent.embeddedChallengeByTabId.set(tabId, url);
      else agent.embeddedChallengeByTabId.delete(tabId);
    },
  };
}
