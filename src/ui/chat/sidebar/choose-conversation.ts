import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { activateBot } from "./choose-bot.ts";

/** Opens a chat, and turns the studio to the bot that it belongs to. */
export function chooseConversation(sessionId: string): void {
  chatStore.setActiveSession(sessionId);
  const session = findSession(sessionId);
  if (session && session.botId !== botManager.getState().activeBotId) activateBot(session.botId);
}
