import { createId } from "#common/ids.ts";
import type { AgentTab, DockedBrowserAgent, TabMethods } from "../core/contract.ts";
import { placeTab } from "./place-tab.ts";

export function makeTabMethods(agent: DockedBrowserAgent): TabMethods {
  const findTab = (idOrQuery: string) => agent.tabs.find(({ id }) => id === idOrQuery) ?? agent.findTabByQueryOrId(idOrQuery);

  return {
    addTab(start = {}) {
      const company = agent.getWorkspacePartitionForActiveCompany();
      const given: AgentTab = { url: "", title: "", ...start, partition: start.partition || company.partition, id: createId("tab") };
      // A page that exists already stays where it is.
      const tab = given.adopt ? { ...company, ...given } : placeTab(given, company);
      agent.tabs = [...agent.tabs, tab];
      show(tab);
      agent.emit();
      return tab;
    },

    findTabByQueryOrId(query) {
      const wanted = query.trim().toLowerCase();
      if (!wanted) return null;
      const number = /^(?:tab\s*)?#?(\d+)$/.exec(wanted)?.[1];
      return agent.tabs.find(({ id }) => id.toLowerCase() === wanted)
        ?? (number ? agent.tabs[Number(number) - 1] : undefined)
        ?? agent.tabs.find((tab) => [tab.url, tab.title, tab.signedInAccount].some((text) => text?.toLowerCase().includes(wanted)))
        ?? null;
    },

    switchTab(idOrQuery) {
      const tab = findTab(idOrQuery);
      if (!tab || tab.id === agent.activeTabId) return;
      show(tab);
      agent.emit();
    },

    closeTab(idOrQuery) {
      const tab = findTab(idOrQuery);
      if (!tab) return;
      const index = agent.tabs.indexOf(tab);
      agent.tabs = agent.tabs.filter((other) => other !== tab);
      agent.tabWebviews.delete(tab.id);
      const neighbour = agent.tabs[Math.max(0, index - 1)];
      // The last one leaves an empty tab.
      if (!neighbour) return void agent.addTab();
      if (tab.id === agent.activeTabId) show(neighbour);
      agent.emit();
    },

    updateTabUrlAndTitle(tabId, url, title, isLoading) {
      const tab = agent.tabs.find(({ id }) => id === tabId);
      if (!tab) return;
      const named = { ...tab, url: url || tab.url, title: title || tab.title };
      const isFirstAddress = !tab.url && !tab.adopt;
      const next = isFirstAddress ? placeTab(named, agent.getWorkspacePartitionForActiveCompany()) : named;
      const isActive = tabId === agent.activeTabId;
      const isChanged = next.url !== tab.url || next.title !== tab.title || (isActive && next.url !== agent.currentUrl);
      if (isChanged) replaceTab(tab, next);
      const isLoadingChanged = isActive && isLoading !== undefined && isLoading !== agent.isLoading;
      if (isActive) {
        if (hostOf(next.url) !== hostOf(agent.currentUrl)) agent.recentConsoleErrors = [];
        agent.currentUrl = next.url;
        agent.currentTitle = next.title;
        agent.isLoading = isLoading ?? agent.isLoading;
      }
      if (isChanged || isLoadingChanged) agent.emit();
    },

    syncActiveTabMetadata(url, title) {
      const tab = agent.tabs.find(({ id }) => id === agent.activeTabId);
      if (!tab) return;
      const named = { ...tab, url: url || tab.url, title: title || tab.title };
      const next = placeTab(named, agent.getWorkspacePartitionForActiveCompany());
      replaceTab(tab, next);
      // The dock opens another page there.
      if (next.partition !== tab.partition) agent.tabWebviews.delete(tab.id);
    },

    updateTabAccountMetadata(tabId, patch) {
      const tab = agent.tabs.find(({ id }) => id === tabId);
      const changes = Object.entries(patch).filter(([field, value]) => value !== undefined && value !== tab?.[field as keyof AgentTab]);
      if (!tab || changes.length === 0) return;
      replaceTab(tab, { ...tab, ...Object.fromEntries(changes) });
      agent.emit();
    },

    registerTabWebview(tabId, element) {
      agent.pageDialogs.delete(tabId);
      if (element) agent.tabWebviews.set(tabId, element);
      else agent.tabWebviews.delete(tabId);
      element?.addEventListener("dialog", ({ detail }) => void agent.pageDialogs.set(tabId, detail));
      element?.addEventListener("dialog-closed", () => void agent.pageDialogs.delete(tabId));
      agent.emit();
    },

    getActiveWebview: () => agent.tabWebviews.get(agent.activeTabId) ?? null,
  };

  function replaceTab(tab: AgentTab, next: AgentTab): void {
    agent.tabs = agent.tabs.map((other) => (other === tab ? next : other));
  }

  function show(tab: AgentTab): void {
    if (hostOf(tab.url) !== hostOf(agent.currentUrl)) agent.recentConsoleErrors = [];
    agent.activeTabId = tab.id;
    agent.currentUrl = tab.url;
    agent.currentTitle = tab.title;
    agent.isLoading = agent.tabWebviews.get(tab.id)?.isLoading() ?? false;
  }
}

function hostOf(url: string): string {
  return URL.parse(url)?.host ?? "";
}
