import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { searchHomeAddress } from "#common/net/web-search.ts";
import type { RealChromeTab } from "#common/operations/real-chrome-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isLocalOrInternalUrl } from "../accounts/account-addresses.ts";
import type { WritableAgent } from "../core/contract.ts";
import { isAgentAtWork } from "../tabs/front-tab.ts";
import { activeRealChromeTab, askRealChrome, closedChrome, followFrontTab, mirrorRealChrome } from "./chrome-mirror.ts";
import type { RealChromeFields, RealChromeMethods } from "./real-chrome-contract.ts";

type ChromeTabMethods = Pick<
  RealChromeMethods,
  | "focusRealChromeTarget" | "openRealChromeTab" | "activateRealChromeTab" | "closeRealChromeTab" | "closeRealChromeWindow"
  | "hasOpenRealChromeTabForTarget" | "refreshRealChromeTabs"
>;

export function makeChromeTabMethods(agent: WritableAgent<RealChromeFields>): ChromeTabMethods {
  return {
    async focusRealChromeTarget() {
      const reply = await getShellBridge()?.listRealChromeTabs?.().catch(() => null);
      if (reply) mirrorRealChrome(agent, reply);
      if (!agent.realChromeRunning) return false;
      const tab = activeRealChromeTab(agent) ?? agent.realChromeTabs[0];
      if (tab?.accountEmail) agent.realChromeActiveProfileEmail = tab.accountEmail;
      show(tab);
      return true;
    },

    async refreshRealChromeTabs() {
      const reply = await getShellBridge()?.listRealChromeTabs?.().catch(() => null);
      if (!reply?.tabs) return;
      const isChanged = JSON.stringify(reply.tabs) !== JSON.stringify(agent.realChromeTabs);
      if (isChanged) mirrorRealChrome(agent, reply);
      // In the middle of a task, the next step finds out and tells the model.
      const isLeft = agent.viewMode === "chrome" && !agent.realChromeRunning && !isAgentAtWork(agent);
      if (isLeft) agent.restoreDockedViewMode();
      else if (isChanged) followOwner();
    },

    async openRealChromeTab(address = "", account, signal) {
      const url = address.trim() || searchHomeAddress;
      const accountEmail = agent.resolvePreferredChromeAccountEmail(account, undefined, url);
      const reply = await askRealChrome(agent, getShellBridge()?.openRealChromeTab?.({ url, ...(accountEmail && { accountEmail }) }));
      if (reply.tabs) mirrorRealChrome(agent, reply, { realChromeWindowCount: 1 });
      // A step that was stopped meanwhile must not take later ones along.
      const isShown = reply.ok && !signal?.aborted;
      if (isShown) show(activeRealChromeTab(agent), url);
      return isShown;
    },

    async activateRealChromeTab(targetId, profileKey) {
      const reply = await askRealChrome(agent, getShellBridge()?.activateRealChromeTab?.({ targetId, profileKey }));
      if (reply.tabs) mirrorRealChrome(agent, reply, { realChromeWindowCount: 1 });
      if (!reply.ok) return false;
      const tab = agent.realChromeTabs.find((other) => other.targetId === targetId) ?? activeRealChromeTab(agent);
      if (tab?.accountEmail) agent.realChromeActiveProfileEmail = tab.accountEmail;
      show(tab);
      return true;
    },

    async closeRealChromeTab(targetId, profileKey) {
      const reply = await askRealChrome(agent, getShellBridge()?.closeRealChromeTab?.({ targetId, profileKey }));
      if (reply.tabs) mirrorRealChrome(agent, reply, { ...closedChrome, realChromeTabs: agent.realChromeTabs });
      followOwner();
      return reply.ok;
    },

    async closeRealChromeWindow(profileKey) {
      const close = getShellBridge()?.closeRealChrome;
      if (!close) return;
      const reply = await askRealChrome(agent, close(profileKey ? { profileKey, closeAll: false } : { closeAll: true }));
      if (reply.ok) mirrorRealChrome(agent, reply, closedChrome);
      if (!agent.realChromeRunning && agent.viewMode === "chrome") agent.restoreDockedViewMode();
      else followOwner();
    },

    hasOpenRealChromeTabForTarget(target) {
      if (!isOutsidePage(target)) return false;
      const addresses = agent.realChromeTabs.map(({ url }) => url);
      if (agent.viewMode === "chrome") addresses.push(agent.currentUrl);
      return addresses.some((url) => isOutsidePage(url) && isSameSite(url, target));
    },
  };

  /** Its next step sees for itself where an agent at work is. */
  function followOwner(): void {
    if (isAgentAtWork(agent)) agent.emit();
    else followFrontTab(agent);
  }

  /** From now on the agent's steps reach real Chrome. */
  function show(tab: RealChromeTab | undefined, fallbackUrl = agent.currentUrl): void {
    if (agent.viewMode !== "chrome") agent.captureDockedTabSnapshotBeforeChrome();
    agent.realChromeRunning = true;
    agent.setCurrentPage({ url: tab?.url || fallbackUrl, title: tab?.title ?? "" });
    void agent.setViewMode("chrome");
    agent.emit();
  }
}

function isOutsidePage(url: string): boolean {
  return /^https?:\/\//i.test(url) && !isLocalOrInternalUrl(url);
}

function isSameSite(one: string, other: string): boolean {
  const domain = extractRegistrableDomain(one);
  return URL.parse(one)?.origin === URL.parse(other)?.origin || (domain !== "" && domain === extractRegistrableDomain(other));
}
