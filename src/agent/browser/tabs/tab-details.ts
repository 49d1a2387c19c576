/*
 * Keeps the record of each tab in step with what its page reports: address, title, company,
 * account and unsaved input. Changes go through changeTab, which replaces the list and tells
 * nobody, so the methods that are complete in themselves emit afterwards, and only when something
 * differs. What is reported for the active tab is also copied to the agent's current address,
 * title and loading state. Moving to another site drops the account details that held for the last
 * one.
 */
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { findCompanyOnScreen } from "../accounts/active-workspace.ts";
import type { AgentTab, WritableAgent } from "../core/contract.ts";
import { callInTab } from "../page/call-in-tab.ts";
import { hasTypedText } from "./has-typed-text.ts";
import { moveTab, placeTab, withoutAccount } from "./place-tab.ts";
import type { TabFields, TabMethods } from "./tabs-contract.ts";

const longestFormCheckMs = 1500;

export function makeTabDetailMethods(
  agent: WritableAgent<TabFields>,
): Pick<
  TabMethods,
  | "changeTab" | "setCurrentPage" | "updateTabUrlAndTitle" | "syncActiveTabMetadata" | "updateTabAccountMetadata"
  | "checkTabHasDirtyFormState"
> {
  const findTab = (tabId: string) => agent.tabs.find(({ id }) => id === tabId);
  /** In any other tab than the agent's, it is the owner who goes somewhere. */
  const companyFor = (tabId: string) => (tabId === agent.activeTabId ? agent.getWorkspacePartitionForActiveCompany() : findCompanyOnScreen(agent));

  return {
    changeTab(tabId, change) {
      // An unknown id changes no tab. The changed tab is a new object, so one that was fetched
      // earlier still holds the old values.
      agent.tabs = agent.tabs.map((tab) => (tab.id === tabId ? { ...tab, ...change } : tab));
    },

    setCurrentPage({ url, title, tabId = agent.activeTabId }) {
      agent.activeTabId = tabId;
      agent.currentUrl = url;
      agent.currentTitle = title;
    },

    updateTabUrlAndTitle(tabId, url, title, isLoading) {
      const tab = findTab(tabId);
      if (!tab) return;
      // The page of a video that was watched is empty, and says so instead of a title.
      const isWaiting = tabId === agent.companionVideoTabId && title === "about:blank";
      const named = renamed(tab, url, isWaiting ? "" : title);
      // Only a tab without an address or a page to adopt is placed here; later addresses are
      // merely noted.
      const isFirstAddress = !tab.url && !tab.adopt;
      const next = isFirstAddress ? placeTab(named, companyFor(tabId)) : named;
      // In the other view modes the agent is at a page of another browser.
      const isInFront = tabId === agent.activeTabId && agent.viewMode !== "chrome" && agent.viewMode !== "popout";
      const isTabChanged = next.url !== tab.url || next.title !== tab.title;
      // Without isLoading the loading state stays as it is, and doesn't count as a change.
      const isFrontChanged = isInFront
        && (next.url !== agent.currentUrl || next.title !== agent.currentTitle || (isLoading ?? agent.isLoading) !== agent.isLoading);
      if (isTabChanged) agent.changeTab(tabId, next);
      if (isInFront) {
        // The hosts have to be compared before currentUrl is overwritten. Going from one path to
        // another on the same host keeps the errors.
        if (hostOf(next.url) !== hostOf(agent.currentUrl)) agent.recentConsoleErrors = [];
        agent.currentUrl = next.url;
        agent.currentTitle = next.title;
        agent.isLoading = isLoading ?? agent.isLoading;
      }
      if (isTabChanged || isFrontChanged) agent.emit();
    },

    syncActiveTabMetadata(url, title, tabId = agent.activeTabId) {
      const tab = findTab(tabId);
      if (!tab) return;
      const company = companyFor(tabId);
      const isEmpty = !tab.url && !tab.adopt;
      // An empty tab is moved to the company first, then named and placed; one that is in use
      // skips the move.
      const next = placeTab(renamed(isEmpty ? moveTab(tab, company) : tab, url, title), company);
      agent.changeTab(tab.id, next);
      // The dock opens another page there.
      if (next.partition !== tab.partition) agent.tabWebviews.delete(tab.id);
    },

    updateTabAccountMetadata(tabId, patch) {
      const tab = findTab(tabId);
      // The form check calls this each time, but a second false in a row leaves nothing to change
      // and emits nothing.
      const changes = Object.entries(patch).filter(([field, value]) => value !== undefined && value !== tab?.[field as keyof AgentTab]);
      if (!tab || changes.length === 0) return;
      agent.changeTab(tabId, Object.fromEntries(changes));
      agent.emit();
    },

    async checkTabHasDirtyFormState(tabId) {
      const page = agent.tabWebviews.get(tabId);
      // A page that shows a dialog runs no script.
      if (!page || agent.pageDialogs.has(tabId)) return false;
      const answer = await callInTab(page, hasTypedText, [], longestFormCheckMs);
      // No answer in time counts as nothing typed, and the flag noted before stays.
      if (!answer.ok) return false;
      const hasUnsavedFormState = answer.value ?? false;
      agent.updateTabAccountMetadata(tabId, { hasUnsavedFormState });
      return hasUnsavedFormState;
    },
  };
}

/** Who is signed in at one site says nothing about the next. */
function renamed(tab: AgentTab, url = "", title = ""): AgentTab {
  // An empty address or title keeps the old one, so a caller can change either alone.
  const next = { ...tab, url: url || tab.url, title: title || tab.title };
  if (extractRegistrableDomain(next.url) === extractRegistrableDomain(tab.url)) return next;
  // The expected account goes along to the next site, unless isExpectedHere ties it to this one.
  // From mail.example.com to docs.example.com nothing is dropped, as the registrable domain is the
  // same.
  const { expectedAccount, profileLabel } = tab.isExpectedHere ? withoutAccount : tab;
  return { ...next, ...withoutAccount, expectedAccount, profileLabel };
}

function hostOf(url: string): string {
  // Addresses that can't be parsed and those without a host, such as about:blank, all give "" and
  // count as the same host.
  return URL.parse(url)?.host ?? "";
}
