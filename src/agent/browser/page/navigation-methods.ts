/*
 * Takes an address to a page in either real Chrome or a docked tab, and reports failure as a
 * result with an error text. The navigation methods are put together here from the challenge,
 * loading and settling groups, and opening calls back into them through the shared agent. An
 * address is parsed and checked first, then a browser is chosen, then a tab, and only a load that
 * succeeded is followed by the wait for the page to settle.
 */
import { isBotWorkspaceAppUrl } from "#bots/apps/app-address.ts";
import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { addressWithoutHttps, parseAddress } from "#common/net/address.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { showAppTab } from "../tabs/show-app-tab.ts";
import { awaitPage } from "./await-page.ts";
import { makeChallengeMethods } from "./challenge-methods.ts";
import { awaitFirstLoad, makeLoadMethods } from "./load-methods.ts";
import type { BoundedLoad, NavigateOptions, NavigationMethods } from "./navigation-contract.ts";
import { makeSettlingMethods } from "./settling-methods.ts";
import { showTabFor } from "./tab-for-address.ts";

export function makeNavigationMethods(agent: DockedBrowserAgent): NavigationMethods {
  return {
    ...makeChallengeMethods(agent),
    ...makeLoadMethods(),
    ...makeSettlingMethods(agent),

    // A second attempt is made only if the first error yields another address, and its result then
    // replaces the first one, error included.
    async navigateToUrl(url, options = {}) {
      const opened = await open(url, options);
      const otherAddress = addressWithoutHttps(url, opened.error ?? "");
      return otherAddress && !options.signal?.aborted ? open(otherAddress, options) : opened;
    },
  };

  async function open(url: string, options: NavigateOptions): ReturnType<NavigationMethods["navigateToUrl"]> {
    const { explicitBrowser, expectedAccount, signal } = options;
    const address = parseAddress(url)?.href;
    if (!address) return { ok: false, error: `"${url}" is no address that can be opened.` };
    const blocked = checkNavigationBlocklist(url);
    if (blocked) return { ok: false, error: blocked };
    if (address.startsWith("blob:")) return { ok: false, error: "Only the page that has made this address can open it. Click what leads there." };
    // With Chrome in front, "docked" still leads to a docked tab. With a docked tab in front,
    // "chrome" opens a new Chrome tab even without `openInNewTab`.
    const isInChrome = agent.viewMode === "chrome" && explicitBrowser !== "docked";
    if (isInChrome && !options.openInNewTab) return agent.navigateInRealChrome(address, expectedAccount, signal);
    if (isInChrome || explicitBrowser === "chrome") {
      const isOpened = await agent.openRealChromeTab(address, expectedAccount, signal);
      if (isOpened) await agent.waitForRealChromeIdle();
      return isOpened ? { ok: true } : { ok: false, error: agent.realChromeProblem || "Real Chrome did not open." };
    }
    await agent.ensureScreenVisible({ isUrgent: options.userInitiated });
    if (signal?.aborted) return { ok: false, error: "Stopped." };
    if (isBotWorkspaceAppUrl(address)) {
      showAppTab(agent, { url: address }, { userInitiated: options.userInitiated ?? false });
      return { ok: true };
    }
    // Read before a tab is shown for the address, since the active tab may be another one
    // afterwards.
    const previousTabId = agent.activeTabId;
    const tab = await showTabFor(agent, address, options);
    if (signal?.aborted) return { ok: false, error: "Stopped." };
    // A tab left as it is needs no load, one with a page is sent to the address, and one without
    // is waited for while its page opens the address itself.
    const loaded = tab.isAsLeft ? { ok: true, timedOut: false } : await (tab.hasPage ? load(tab.id, address, signal) : awaitOpening(tab.id, address, signal));
    // After a timeout the tab stays, as its page may still be loading.
    if (tab.isNew && !options.userInitiated && !loaded.ok && !loaded.timedOut && previousTabId) {
      // A dead link or a file leaves an empty tab behind.
      await agent.switchTab(previousTabId);
      await agent.closeTab(tab.id);
    }
    if (loaded.ok && !signal?.aborted) await agent.waitForNetworkAndDomIdle();
    return loaded;
  }

  function load(tabId: string, address: string, signal: AbortSignal | undefined): Promise<BoundedLoad> {
    // A tab without a page gives an error here, and the undefined limit means the usual 12
    // seconds.
    return agent.loadWebviewUrlBounded(agent.tabWebviews.get(tabId) ?? null, address, undefined, signal);
  }

  async function awaitOpening(tabId: string, address: string, signal: AbortSignal | undefined): Promise<BoundedLoad> {
    agent.updateTabUrlAndTitle(tabId, address, "", true);
    const page = await awaitPage(agent, tabId);
    if (page) return awaitFirstLoad(page, signal);
    // A failed status query counts as no hint, so the general one is used.
    const browser = await getShellBridge()?.dockedViewStatus?.().catch(() => null);
    return { ok: false, timedOut: false, error: `The browser dock did not open the page. ${browser?.hint || "Web pages need the studio's host."}` };
  }
}
