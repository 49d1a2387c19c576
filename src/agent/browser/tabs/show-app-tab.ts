import { appAddressOf, botIdInAddress } from "#bots/apps/app-address.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

/** Brings a bot's app to the front. Each bot has one tab for it, and an agent in the middle of a task stays in its own. */
export function showAppTab(agent: DockedBrowserAgent, { url, title }: { url: string; title: string }): void {
  const start = appAddressOf(botIdInAddress(url)).replace(/[^/]+$/, "").toLowerCase();
  const open = agent.tabs.find((tab) => tab.url.toLowerCase().startsWith(start));
  if (!open) return void agent.addTab({ url, title }, { userInitiated: true });
  agent.updateTabUrlAndTitle(open.id, "", title);
  void agent.switchTab(open.id, { userInitiated: true });
}
