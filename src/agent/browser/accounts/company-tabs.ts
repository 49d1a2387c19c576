import { searchHomeAddress } from "#common/net/web-search.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { AgentTab, DockedBrowserAgent } from "../core/contract.ts";
import { moveTab } from "../tabs/place-tab.ts";
import { isolatedPrefix, localPartition } from "./partition-names.ts";

/**
 * Shows the page of the active company that was in front last. Pages of other companies stay as they are, and an agent that is in
 * the middle of a task stays in its own.
 */
export function showTabOfActiveCompany(agent: DockedBrowserAgent): void {
  const { partition, companyEntityId } = agent.getWorkspacePartitionForActiveCompany();
  // What is in front there is signed in for the company before.
  if (agent.viewMode === "chrome" && !["", companyEntityId].includes(agent.lastChromeCompanyId)) agent.restoreDockedViewMode();
  const isCompanys = (tab: AgentTab) => (tab.partition || partition) === partition
    || ((tab.partition.startsWith(isolatedPrefix) || tab.partition === localPartition) && tab.companyEntityId === companyEntityId);
  const open = agent.tabs.filter((tab) => !isEmpty(tab) && isCompanys(tab));
  const order = [...agent.shownTabs];
  const [shown] = open.toSorted((one, other) => order.indexOf(other.id) - order.indexOf(one.id));
  if (shown) return void agent.switchTab(shown.id, { userInitiated: agent.taskTabs.companyId !== "" });
  const [only] = agent.tabs;
  const isBlank = agent.tabs.length === 1 && only?.url === searchHomeAddress && !only.userProtected;
  takeTabsAlong(agent, (tab) => isBlank || isEmpty(tab));
}

/** Empty tabs belong to whichever company is active. Gives back what ends that. */
export function followActiveCompany(agent: DockedBrowserAgent): () => void {
  const isShown = () => {
    const { partition, companyEntityId } = agent.getWorkspacePartitionForActiveCompany();
    const shown = agent.getState();
    return partition === shown.activePartition && companyEntityId === shown.activeCompanyEntityId;
  };
  const stops = [
    projectHub.subscribe(() => {
      if (isShown()) return;
      takeTabsAlong(agent, isEmpty);
      agent.emit();
    }),
    // The company that the owner has chosen during a task waits for its end.
    chatStore.subscribe(({ busySessionId }) => {
      if (busySessionId !== null || isShown()) return;
      showTabOfActiveCompany(agent);
      agent.emit();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

/** What is open elsewhere says nothing about this company's accounts. */
export function tabsOfActiveCompany(agent: DockedBrowserAgent): AgentTab[] {
  const { companyEntityId } = agent.getWorkspacePartitionForActiveCompany();
  return agent.tabs.filter((tab) => (tab.companyEntityId || companyEntityId) === companyEntityId);
}

function takeTabsAlong(agent: DockedBrowserAgent, isMoving: (tab: AgentTab) => boolean): void {
  const company = agent.getWorkspacePartitionForActiveCompany();
  for (const tab of agent.tabs.filter(isMoving)) {
    if (tab.partition !== company.partition) agent.tabWebviews.delete(tab.id);
    agent.changeTab(tab.id, moveTab(tab, company));
  }
}

function isEmpty({ url, adopt }: AgentTab): boolean {
  return !url && !adopt;
}
