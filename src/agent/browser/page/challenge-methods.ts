import type { DockedBrowserAgent } from "../core/contract.ts";
import type { NavigationMethods } from "./navigation-contract.ts";

const titleWords = ["just a moment", "attention required", "verify you are human"];
const pageTitleWords = [...titleWords, "security check", "prove you are a human", "confirm you're human"];
const addressMarks = ["__cf_chl_", "challenges.cloudflare.com", "facebook.com/checkpoint", "facebook.com/two_step_verification"];

export function makeChallengeMethods(
  agent: DockedBrowserAgent,
): Pick<NavigationMethods, "isWebviewChallengeScreen" | "markTabEmbeddedChallengeDetected"> {
  return {
    isWebviewChallengeScreen(given) {
      const isChrome = !given && agent.viewMode === "chrome";
      if (isChrome) return isChallenge(agent.currentUrl, agent.currentTitle);
      const tabId = [...agent.tabWebviews].find(([, page]) => page === given)?.[0] ?? agent.activeTabId;
      if (agent.embeddedChallengeByTabId.has(tabId)) return true;
      const page = given ?? agent.getActiveWebview();
      if (page) return holds(page.getTitle(), pageTitleWords) || holds(page.getURL(), addressMarks);
      const tab = agent.tabs.find(({ id }) => id === tabId);
      return isChallenge(tab?.url || agent.currentUrl, tab?.title || agent.currentTitle);
    },

    markTabEmbeddedChallengeDetected(tabId, isShown, url) {
      if (isShown) agent.embeddedChallengeByTabId.set(tabId, url);
      else agent.embeddedChallengeByTabId.delete(tabId);
    },
  };
}

function isChallenge(url: string, title: string): boolean {
  return holds(url, addressMarks) || holds(title, titleWords);
}

function holds(text: string, words: readonly string[]): boolean {
  const lower = text.toLowerCase();
  return words.some((word) => lower.includes(word));
}
