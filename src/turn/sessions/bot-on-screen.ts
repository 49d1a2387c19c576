import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";

/** The bot that the owner talks to. One that was just made is active already, but its chat isn't open. */
export function botOnScreen(): BotRecord | undefined {
  const chat = findSession(chatStore.getState().activeSessionId);
  return botManager.getState().bots.find(({ id }) => id === chat?.botId) ?? botManager.getActiveBot();
}
