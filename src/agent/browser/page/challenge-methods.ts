import { isWaitingTitle } from "#common/net/challenge-wall.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { NavigationMethods } from "./navigation-contract.ts";

/** A mail may begin "Attention required: your invoice", and a "Security Checkup" is the owner's to run. */
const titleWords = ["just a moment", "attention required(?:!|$)", "verify you are human"];
const challengeTitle = phrasePattern(...titleWords);
const challengePageTitle = phrasePattern(...titleWords, "security check", "prove you are a human", "confirm you're human");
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
      if (page) return challengePageTitle.test(page.getTitle()) || isWaitingTitle(page.getTitle()) || holdsMark(page.getURL());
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
  return holdsMark(url) || challengeTitle.test(title) || isWaitingTitle(title);
}

function holdsMark(url: string): boolean {
  const lower = url.toLowerCase();
  return addressMarks.some((mark) => lower.includes(mark));
}
