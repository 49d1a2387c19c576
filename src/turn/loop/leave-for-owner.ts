import { botManager } from "#bots/manager/bot-manager.ts";
import { shownText } from "./shown-text.ts";

const previewLength = 120;

/** The bot of this window has answered while the owner works elsewhere: it doesn't talk into that, but says it when he comes back. */
export function leaveForOwner(reply: string): void {
  const bot = botManager.getActiveBot();
  const text = shownText(reply);
  if (!bot || !text) return;
  void botManager.triggerBotAlert(bot.id, text.slice(0, previewLength), { reason: "finished", pendingSpokenText: reply });
}
