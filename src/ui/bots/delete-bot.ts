import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botIdInAddress } from "#bots/apps/app-address.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { shorten } from "#common/text/shorten.ts";
import { showToast, toasts } from "../kit/overlays/show-toast.ts";

const longestName = 40;

/** Takes the owner's bot away; while the toast is there, he can have it back. */
export async function deleteBot({ id, name }: BotRecord): Promise<void> {
  const deleted = await botManager.deleteOwnBot(id);
  if (!deleted) return;
  let isBack = false;
  const undo = () => {
    isBack = true;
    void deleted.restore();
  };
  showToast(`Deleted ${shorten(name, longestName)}`, { undo });
  const stop = toasts.subscribe((shown) => {
    if (shown.some((toast) => toast.undo === undo)) return;
    stop();
    // The toast closes a moment before its button does what it says.
    queueMicrotask(() => {
      if (isBack) return;
      closeApps(id);
      void deleted.forget();
    });
  });
}

function closeApps(botId: string): void {
  const agent = dockedBrowserAgent;
  for (const tab of agent.tabs.filter(({ url }) => botIdInAddress(url) === botId)) {
    // The last tab would go to the search page.
    if (agent.tabs.length === 1) agent.addTab();
    void agent.closeTab(tab.id);
  }
}
