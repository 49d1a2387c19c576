import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { sayWhatWaits } from "#bots/voices/say-what-waits.ts";
import { chatStore, whenChatsAreThere } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { chatsOfProject } from "#projects/chats/project-of-chat.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { newSession } from "./new-session.ts";

/** Opens a bot's own chat, made where there is none yet. One of the project on screen comes first: the studio would leave that. */
export function openBotConversation(bot: BotRecord): void {
  whenChatsAreThere(() => {
    const { projects } = projectHub.getState();
    const projectId = projectOnScreen()?.id;
    const chats = chatStore.getState().sessions.filter(({ botId }) => botId === bot.id);
    const chatsHere = chatsOfProject(projectId, projects, chats);
    const lastOf = (some: typeof chats) => some.find(({ id }) => id === bot.conversationId) ?? some[0];
    const session = lastOf(chatsHere) ?? lastOf(chats) ?? addBotSession(bot);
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
