import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { sayWhatWaits } from "#bots/voices/say-what-waits.ts";
import { chatStore, findSession, whenChatsAreThere } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { newSession } from "./new-session.ts";

/** Opens a bot's own chat, made where there is none yet. */
export function openBotConversation(bot: BotRecord): void {
  whenChatsAreThere(() => {
    const own = findSession(bot.conversationId ?? "");
    // An unused chat may have gone to another bot since.
    const existing = own?.botId === bot.id ? own : chatStore.getState().sessions.find(({ botId }) => botId === bot.id);
    const session = existing ?? addBotSession(bot);
    chatStore.setActiveSession(session.id);
    if (bot.conversationId !== session.id) botManager.setBotConversationId(bot.id, session.id);
  });
}

/** The owner chose a bot: it takes the floor, and says what it has been waiting to say. */
export function activateBot(botId: string, applyPersonality?: (personalityId: string) => void): BotRecord | undefined {
  directPlatformRelay.clearDirectPlatform();
  void botManager.selectBot(botId, applyPersonality, true);
  sayWhatWaits(botId);
  return botManager.getState().bots.find(({ id }) => id === botId);
}

function addBotSession(bot: BotRecord): ChatSession {
  const details = { id: `session_bot_${bot.id}_${Date.now()}`, title: `${bot.icon} ${bot.name}`, botId: bot.id };
  const session = newSession(details, projectOnScreen());
  chatStore.updateSessions((sessions) => [session, ...sessions]);
  return session;
}
