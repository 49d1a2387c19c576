import { botManager } from "#bots/manager/bot-manager.ts";
import { isOwnBot, type BotRecord } from "#bots/manager/bot-records.ts";
import { sayWhatWaits } from "#bots/voices/say-what-waits.ts";
import { chatStore, whenChatsAreThere } from "#conversation/session/chat-store.ts";
import type { ChatSession, ListedChat } from "#conversation/session/chat-types.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { chatsOfProject } from "#projects/chats/project-of-chat.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { newSession } from "./new-session.ts";

/**
 * Opens a bot's own chat, made where there is none yet. One of the studio's comes to the project on screen: in another company's chat, the
 * owner's next words would go to that. One that he has made himself is where he has talked with it, with what it keeps for him.
 */
export function openBotConversation(bot: BotRecord): void {
  whenChatsAreThere(() => {
    const project = projectOnScreen();
    open(bot, findBotSession(bot, project) ?? (project && !isOwnBot(bot) ? undefined : findBotSession(bot)) ?? addBotSession(bot, project));
  });
}

/** The same for a chat that belongs to this project, or to none. */
export function openBotConversationIn(project: ProjectRecord | null, bot: BotRecord): void {
  whenChatsAreThere(() => open(bot, findBotSession(bot, project) ?? addBotSession(bot, project)));
}

function open(bot: BotRecord, { id }: ListedChat): void {
  chatStore.setActiveSession(id);
  if (bot.conversationId !== id) botManager.setBotConversationId(bot.id, id);
}

/** The one that the owner was in last. Without a project, in any. */
function findBotSession(bot: BotRecord, project?: ProjectRecord | null): ListedChat | undefined {
  const all = chatStore.getState().sessions.filter(({ botId }) => botId === bot.id);
  const chats = project === undefined ? all : chatsOfProject(project?.id, projectHub.getState().projects, all);
  return chats.find(({ id }) => id === bot.conversationId) ?? chats[0];
}

/** The owner chose a bot: it takes the floor, and says what it has been waiting to say. */
export function activateBot(botId: string, applyPersonality?: (personalityId: string) => void): BotRecord | undefined {
  directPlatformRelay.clearDirectPlatform();
  void botManager.selectBot(botId, applyPersonality, true);
  sayWhatWaits(botId);
  return botManager.getState().bots.find(({ id }) => id === botId);
}

function addBotSession(bot: BotRecord, project: ProjectRecord | null): ChatSession {
  const details = {
    id: `session_bot_${bot.id}_${Date.now()}`, title: `${bot.icon} ${bot.name}`, botId: bot.id,
    // In its short list, the first prompt tells them apart.
    ...(isPairedPhone() && { isUntitled: true }),
  };
  const session = newSession(details, project);
  chatStore.updateSessions((sessions) => [session, ...sessions]);
  return session;
}
