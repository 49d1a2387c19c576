import { botManager } from "#bots/manager/bot-manager.ts";
import { botOfChat } from "#bots/manager/bot-of-chat.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { chatStore } from "#conversation/session/chat-store.ts";

/** The bot that the owner talks to. One that was just made is active already, but its chat isn't open. */
export function botOnScreen(): BotRecord | undefined {
  return botOfChat(chatStore.getState().activeSessionId) ?? botManager.getActiveBot();
}
