import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import type { AgentTab, DockedBrowserAgent, WritableAgent } from "../core/contract.ts";
import { noteForAgent } from "./agent-news.ts";
import { isOwnerTyping } from "./owners-typing.ts";
import type { TabFields } from "./tabs-contract.ts";

/** The agent has a task in the browser, also while it thinks between two steps. */
export function isAgentAtWork({ isAgentActing, controlMode }: DockedBrowserAgent): boolean {
  return controlMode === "agent" && (isAgentActing || chatStore.getState().busySessionId !== null);
}

/** False for the page that the owner looks at meanwhile, and for all once the task has ended. */
export function isAgentsPage(agent: DockedBrowserAgent, page: DockedWebviewElement): boolean {
  return isAgentAtWork(agent) && agent.tabWebviews.get(agent.ownersTabId) !== page;
}

/**
 * Shows a tab. When the owner turns to another one in the middle of a task, the agent goes on in its own: its next click
 * would land in his page otherwise. And while he writes into a page, the agent goes to another one without him.
 */
export function bringToFront(agent: WritableAgent<TabFields>, tab: AgentTab, isOwnersDoing: boolean): void {
  if (tab.isAsleep) agent.changeTab(tab.id, { isAsleep: undefined, hasSlept: true });
  agent.shownTabs.delete(tab.id);
  agent.shownTabs.add(tab.id);
  const otherTaskTabs = agent.taskTabs.ids.filter((id) => id !== tab.id);
  const isStillTasks = !isOwnersDoing && otherTaskTabs.length < agent.taskTabs.ids.length;
  agent.taskTabs.ids = isStillTasks ? [...otherTaskTabs, tab.id] : otherTaskTabs;
  const isOnlyLooking = isOwnersDoing && isAgentAtWork(agent) && agent.activeTabId !== "";
  const left = agent.activeTabId;
  const isOwnerLeft = !isOwnersDoing && !agent.ownersTabId && tab.id !== left && isOwnerTyping(agent.tabWebviews.get(left));
  if (!isOnlyLooking) makeActive(agent, tab, isOwnersDoing);
  if (isOwnerLeft) agent.ownersTabId = left;
  else if (isOwnersDoing || agent.ownersTabId === agent.activeTabId) {
    agent.ownersTabId = tab.id === agent.activeTabId ? "" : tab.id;
  }
}

function makeActive(agent: WritableAgent<TabFields>, tab: AgentTab, isOwnersDoing: boolean): void {
  const isOther = tab.id !== agent.activeTabId;
  if (isOther && isOwnersDoing) noteForAgent(agent, `The owner has brought the tab "${nameOf(tab)}" to the front.`, true);
  if (extractRegistrableDomain(tab.url) !== extractRegistrableDomain(agent.currentUrl)) agent.recentConsoleErrors = [];
  agent.activeTabId = tab.id;
  // There the agent is at another page, until it comes back.
  if (agent.viewMode === "chrome") return;
  agent.currentUrl = tab.url;
  agent.currentTitle = tab.title;
  agent.isLoading = agent.tabWebviews.get(tab.id)?.isLoading() ?? false;
}

export function nameOf({ title, url }: AgentTab): string {
  return title || url || "New tab";
}
