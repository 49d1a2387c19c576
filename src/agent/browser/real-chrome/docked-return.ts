import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { searchHomeAddress } from "#common/net/web-search.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { isLocalOrInternalUrl } from "../accounts/account-addresses.ts";
import type { AgentTab, WritableAgent } from "../core/contract.ts";
import { shouldReturnToDockedBrowser } from "../routing/real-chrome-routing.ts";
import { chooseDockedTabToRestore } from "../routing/tab-choice.ts";
import { isAgentAtWork } from "../tabs/front-tab.ts";
import type { RealChromeFields, RealChromeMethods } from "./real-chrome-contract.ts";

type DockedReturnMethods = Pick<
  RealChromeMethods,
  | "captureDockedTabSnapshotBeforeChrome" | "restorePreservedDockedStateAfterChromeExit" | "maybeReturnFromChromeToDockedForTarget"
  | "detachToDockedKeepingRealChrome" | "followTabSwitchInRealChrome"
>;

/** The docked tab that the agent leaves for real Chrome, and how it comes back to it. */
export function makeDockedReturnMethods(agent: WritableAgent<RealChromeFields>): DockedReturnMethods {
  return {
    captureDockedTabSnapshotBeforeChrome() {
      const tab = agent.tabs.find(({ id }) => id === agent.activeTabId);
      agent.chromeReturnDockedTabState ??= {
        tabId: tab?.id ?? agent.activeTabId,
        url: tab?.url || agent.currentUrl || searchHomeAddress,
        title: tab?.title || agent.currentTitle || "New Tab",
        partition: tab?.partition ?? "",
        expectedAccount: tab?.expectedAccount,
        activeSubTabs: [...agent.currentActiveSubTabs],
        leftBy: getTaskAtWork(),
      };
    },

    restorePreservedDockedStateAfterChromeExit(fallbackUrl) {
      const stash = agent.chromeReturnDockedTabState;
      agent.chromeReturnDockedTabState = null;
      // The owner may have closed it meanwhile.
      const isOpen = agent.tabs.some(({ id }) => id === stash?.tabId);
      const restored = chooseDockedTabToRestore({
        stashedTab: isOpen ? stash : null,
        existingTabs: agent.tabs,
        fallbackActiveTabId: agent.activeTabId,
        fallbackUrl: fallbackUrl || agent.currentUrl,
        fallbackTitle: agent.currentTitle,
      });
      agent.setCurrentPage(restored);
      if (restored.activeSubTabs.length > 0) agent.setActiveSubTabs(restored.activeSubTabs);
      if (!restored.preserveWithoutWebviewReload) agent.syncDockedWebviewToCurrentUrl();
    },

    async maybeReturnFromChromeToDockedForTarget(targetUrl, toolName, givenBrowser) {
      const isPinned = agent.turnPinnedBrowserSurface === "chrome" && !isLocalOrInternalUrl(targetUrl);
      const isBack = returnsToDocked(targetUrl, toolName, givenBrowser ?? (isPinned ? "chrome" : undefined));
      if (!isBack) return { returnedFromChrome: false, preservedUrlAlreadyAtTarget: false };
      agent.restoreDockedViewMode();
      await agent.waitForDomSettle(260, 80);
      const target = normalizeUrlForComparison(targetUrl);
      return {
        returnedFromChrome: true,
        preservedUrlAlreadyAtTarget: target !== "" && target === normalizeUrlForComparison(agent.currentUrl),
      };
    },

    async detachToDockedKeepingRealChrome() {
      agent.restoreDockedViewMode();
    },

    async followTabSwitchInRealChrome(tab, isByOwner) {
      // While the agent works in real Chrome, the owner may look at his other pages.
      if (isByOwner && isAgentAtWork(agent)) return;
      if (isByOwner) return showDocked();
      const account = agent.resolvePreferredChromeAccountEmail(tab.expectedAccount || tab.signedInAccount, tab.partition);
      const open = findRealChromeTab(tab, account);
      if (open) await agent.activateRealChromeTab(open.targetId, open.profileKey);
      else if (returnsToDocked(tab.url, "switch_tab")) showDocked();
      else await agent.navigateInRealChrome(tab.url, account);
    },
  };

  /** As it is now: another tab was chosen than the one that was left. */
  function showDocked(): void {
    agent.chromeReturnDockedTabState = null;
    agent.restoreDockedViewMode();
  }

  function returnsToDocked(targetUrl: string, toolName: string, explicitBrowser?: string): boolean {
    const { url = "", leftBy } = agent.chromeReturnDockedTabState ?? {};
    const atWork = getTaskAtWork();
    return shouldReturnToDockedBrowser({
      viewMode: agent.viewMode,
      targetUrl,
      preservedDockedUrl: url,
      toolName,
      explicitBrowser,
      hasOpenChromeTabOnTargetOrigin: agent.hasOpenRealChromeTabForTarget(targetUrl),
      isLeftByOtherChat: Boolean(leftBy && atWork && leftBy.sessionId !== atWork.sessionId),
    });
  }

  function findRealChromeTab({ url }: AgentTab, account: string) {
    if (isLocalOrInternalUrl(url)) return undefined;
    const domain = extractRegistrableDomain(url);
    const ofAccount = agent.realChromeTabs.filter(({ accountEmail }) => !account || !accountEmail || accountEmail.toLowerCase() === account);
    return ofAccount.find((real) => normalizeUrlForComparison(real.url) === normalizeUrlForComparison(url))
      ?? ofAccount.find((real) => domain !== "" && extractRegistrableDomain(real.url) === domain);
  }
}
