import { findSession } from "#conversation/session/chat-store.ts";
import { botOrCofounder } from "../catalogue/official-bot-catalogue.ts";
import { botManager } from "./bot-manager.ts";
import type { BotRecord } from "./bot-records.ts";

/** Not simply the active bot: the owner may select another one while this one works. */
export function botOfChat(sessionId: string): BotRecord | undefined {
  const botId = findSession(sessionId)?.botId;
  return botId ? botOrCofounder(botManager.getState().bots, botId) : undefined;
}
