import { localPartition } from "#agent/browser/accounts/partition-names.ts";
import type { AgentTab, DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { isBotWorkspaceAppUrl } from "#bots/apps/app-address.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";

/** After files of the project were changed for the owner, he wants to see his page, and not the site from which the words for it came. */
export function showChangedApp(agent: DockedBrowserAgent, chatId: string): void {
  const { companyEntityId } = agent.getWorkspacePartitionForActiveCompany();
  const isApp = (tab?: AgentTab) => tab?.partition === localPartition && tab.companyEntityId === companyEntityId && !isBotWorkspaceAppUrl(tab.url);
  const tabOf = (id: string) => agent.tabs.find((tab) => tab.id === id);
  if (chatId !== getCurrentChatSessionId() || agent.controlMode === "user" || isApp(tabOf(agent.activeTabId))) return;
  const app = [...agent.shownTabs].map(tabOf).findLast(isApp);
  if (app) void agent.switchTab(app.id);
}
