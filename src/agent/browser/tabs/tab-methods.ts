import { createId } from "#common/ids.ts";
import type { AgentTab, DockedBrowserAgent, TabMethods } from "../core/contract.ts";

export function makeTabMethods(agent: DockedBrowserAgent): TabMethods {
  const findTab = (idOrQuery: string) => agent.tabs.find(({ id }) => id === idOrQuery) ?? agent.findTabByQueryOrId(idOrQuery);

  return {
    addTab(start = {}) {
      const { partition, companyEntityId, companyName } = agent.getWorkspacePartitionForActiveCompany();
      const tab: AgentTab = { url: "", title: "", companyEntityId, companyName, ...start, partition: start.partition || partition, id: createId("tab") };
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
      const next = { ...tab, url: url || tab.url, title: title || tab.title };
      const isChanged = next.url !== tab.url || next.title !== tab.title;
      if (isChanged) agent.tabs = agent.tabs.map((other) => (other === tab ? next : other));
      const isActive = tabId === agent.activeTabId;
      const isLoadingChanged = isActive && isLoading !== undefined && isLoading !== agent.isLoading;
      if (isActive) {
        if (hostOf(next.url) !== hostOf(agent.currentUrl)) agent.recentConsoleErrors = [];
        agent.currentUrl = next.url;
        agent.currentTitle = next.title;
        agent.isLoading = isLoading ?? agent.isLoading;
      }
      if (isChanged || isLoadingChanged) agent.emit();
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
