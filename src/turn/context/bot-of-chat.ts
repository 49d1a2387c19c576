import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { findSession } from "#conversation/session/chat-store.ts";

/** Not simply the active bot: the owner may select another one while this one works. */
export function botOfChat(sessionId: string): BotRecord | undefined {
  const botId = findSession(sessionId)?.botId;
  return botManager.getState().bots.find(({ id }) => id === botId);
}
