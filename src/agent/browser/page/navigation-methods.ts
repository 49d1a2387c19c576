import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { hostOf, parseAddress } from "#common/net/address.ts";
import { isPrivateHost } from "#common/net/private-address.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent, PageMethods } from "../core/contract.ts";
import { placeTab } from "../tabs/place-tab.ts";
import { callInPage, webContentsIdOf } from "./script-methods.ts";
import { waitUntilStill } from "./settle-script.ts";

const longestLoadMs = 12_000;
/** A browser that isn't running yet has to start first. */
const longestOpeningMs = 8000;
const quietMs = 350;
const challengeTitle = /just a moment|attention required|verify you are human|security check|prove you are a human|confirm you're human/i;
const challengeAddress = /__cf_chl_|challenges\.cloudflare\.com|facebook\.com\/(?:checkpoint|two_step_verification)/i;

const neverAborted = new AbortController().signal;

export function makeNavigationMethods(
  agent: DockedBrowserAgent,
): Pick<PageMethods, "navigateToUrl" | "waitForNetworkAndDomIdle" | "isWebviewChallengeScreen"> {
  return {
    async navigateToUrl(url, { forceCurrentTab, openInNewTab, signal = neverAborted, ...start } = {}) {
      const address = parseAddress(url)?.href;
      if (!address) return { ok: false, error: `"${url}" is no address that can be opened.` };
      const blocked = checkNavigationBlocklist(url);
      if (blocked) return { ok: false, error: blocked };
      await agent.ensureScreenVisible();
      if (signal.aborted) return { ok: false, error: "Stopped." };

      const active = agent.tabs.find(({ id }) => id === agent.activeTabId);
      const company = agent.getWorkspacePartitionForActiveCompany();
      // Another company's tab would bring its sign-ins along.
      const isOurs = active?.companyEntityId === company.companyEntityId;
      const isFree = active && (forceCurrentTab || (isOurs && !active.userProtected));
      const tab = isFree && !openInNewTab ? active : agent.addTab({ ...start, url: address });
      // Pages of this machine and of the web have different cookies: the tab opens another page.
      if (placeTab({ ...tab, url: address }, company).partition !== tab.partition) agent.syncActiveTabMetadata(address);
      const page = agent.tabWebviews.get(tab.id);
      if (!page) agent.updateTabUrlAndTitle(tab.id, address, "", true);
      const loaded = page ? await load(page, address, signal) : await awaitFirstLoad(tab.id, signal);
      if (loaded.ok && !signal.aborted) await agent.waitForNetworkAndDomIdle();
      return loaded;
    },

    async waitForNetworkAndDomIdle() {
      const tab = agent.tabs.find(({ id }) => id === agent.activeTabId);
      if (!tab?.url && !tab?.adopt) return;
      const page = await awaitPage(tab.id);
      if (!page) return;
      const address = parseAddress(page.getURL());
      const isLocal = address !== null && isPrivateHost(hostOf(address));
      const webContentsId = await awaitWebContentsId(page);
      const request = { webContentsId, timeoutMs: isLocal ? 8000 : 4000, quietWindowMs: quietMs };
      await getShellBridge()?.browserWaitNetworkIdle?.(request).catch(() => {});
      if (!agent.isWebviewChallengeScreen()) {
        const longestMs = isLocal ? 2200 : 1200;
        await callInPage(agent, waitUntilStill, [longestMs, quietMs], { timeoutMs: longestMs + 2000 });
      }
      agent.updateTabUrlAndTitle(tab.id, page.getURL(), page.getTitle());
      // What was done has opened another page.
      if (tab.id !== agent.activeTabId) await agent.waitForNetworkAndDomIdle();
    },

    isWebviewChallengeScreen() {
      const page = agent.getActiveWebview();
      return challengeTitle.test(page?.getTitle() ?? agent.currentTitle) || challengeAddress.test(page?.getURL() ?? agent.currentUrl);
    },
  };

  async function load(page: DockedWebviewElement, address: string, signal: AbortSignal): Promise<Loaded> {
    const loading = page.loadURL(address).then(
      (): Loaded => ({ ok: true }),
      (error: unknown): Loaded => ({ ok: false, error: reasonOf(error) }),
    );
    return bounded(loading, page, signal);
  }

  /** A new tab's page opens its address by itself. */
  async function awaitFirstLoad(tabId: string, signal: AbortSignal): Promise<Loaded> {
    const page = await awaitPage(tabId);
    if (!page) return { ok: false, error: "The browser dock did not open the page. Web pages need the studio's host." };
    const loading = new Promise<Loaded>((resolve) => {
      for (const arrival of ["did-navigate", "did-stop-loading"]) {
        page.addEventListener(arrival, () => resolve({ ok: true }), { once: true });
      }
      page.addEventListener("did-fail-load", ({ detail }) => resolve({ ok: false, error: detail.error }), { once: true });
    });
    return bounded(loading, page, signal);
  }

  /** The tab's page, as soon as the dock has made it. */
  function awaitPage(tabId: string): Promise<DockedWebviewElement | undefined> {
    const find = () => agent.tabWebviews.get(tabId);
    if (find()) return Promise.resolve(find());
    return new Promise((resolve) => {
      const settle = () => {
        stopWatching();
        clearTimeout(timer);
        resolve(find());
      };
      const timer = setTimeout(settle, longestOpeningMs);
      const stopWatching = agent.subscribe(() => {
        if (find()) settle();
      });
    });
  }
}

/** 0 when the page does not open. */
async function awaitWebContentsId(page: DockedWebviewElement): Promise<number> {
  const deadline = Date.now() + longestOpeningMs;
  while (webContentsIdOf(page) === null && Date.now() < deadline) await new Promise((resolve) => setTimeout(resolve, 30));
  return webContentsIdOf(page) ?? 0;
}

type Loaded = { ok: boolean; error?: string };

function bounded(loading: Promise<Loaded>, page: DockedWebviewElement, signal: AbortSignal): Promise<Loaded> {
  return new Promise((resolve) => {
    const stop = () => {
      settle({ ok: false, error: "Stopped." });
      void page.stop();
    };
    const tooLate = { ok: false, error: `webview.loadURL timed out after ${longestLoadMs}ms` };
    const timer = setTimeout(() => settle(tooLate), longestLoadMs);
    const settle = (loaded: Loaded) => {
      clearTimeout(timer);
      signal.removeEventListener("abort", stop);
      resolve(loaded);
    };
    signal.addEventListener("abort", stop);
    void loading.then(settle);
  });
}
