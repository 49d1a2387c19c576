import { botIdInAddress, isSameApp } from "#bots/apps/app-address.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

interface ShownApp {
  url: string;
  /** The bot's name without one. */
  title?: string;
}

/** Brings a bot's app to the front; each bot has one tab for it. Where it isn't the agent's own step, an agent at work stays in its tab. */
export function showAppTab(agent: DockedBrowserAgent, { url, title = "" }: ShownApp, options: { userInitiated: boolean }): void {
  const open = agent.tabs.find((tab) => isSameApp(tab.url, url));
  if (open) {
    agent.updateTabUrlAndTitle(open.id, "", title);
    void agent.switchTab(open.id, options);
    return;
  }
  const botId = botIdInAddress(url);
  const bot = botManager.getState().bots.find(({ id }) => id === botId);
  const empty = agent.tabs.find((tab) => !tab.url && !tab.adopt);
  agent.addTab({ url, title: title || (bot ? `${bot.icon} ${bot.name}` : "") }, options);
  // Unless somebody is about to go somewhere with it.
  if (empty && ![agent.activeTabId, agent.ownersTabId].includes(empty.id)) void agent.closeTab(empty.id);
}
