/*
 * Makes a chat, puts it at the head of the list and opens it, then ties it to its project and its
 * bot. Callers may leave out the bot, which then comes from the screen or the default. Leaving out
 * the project means the one on screen, while passing `null` means none.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage, ChatSession } from "#conversation/session/chat-types.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { defaultBotId, newSession } from "./new-session.ts";
import { botOnScreen } from "./bot-on-screen.ts";

/** Puts a new chat first in the list, and opens it. */
export function startNewChatSession(botId?: string, project = projectOnScreen()): ChatSession {
  const { activeProvider: provider, activeModel: model, hasCompletedOnboarding } = loadSettings();
  // `||` lets an empty id fall through too, not just a missing one.
  const speakerId = botId || botOnScreen()?.id || defaultBotId;
  // Must be read before the chat is added below, since the list is no longer empty after that.
  const isFirstRun = chatStore.getState().sessions.length === 0 && !hasCompletedOnboarding;
  const session = newSession(
    {
      title: isFirstRun ? `✦ Welcome to ${BrandConfig.appName}` : titleFor(speakerId, project),
      isUntitled: true,
      botId: speakerId,
      messages: isFirstRun ? [welcome({ provider, model })] : [],
    },
    project,
  );
  // Listed before it is opened, so that whoever hears of the new active id can find its chat.
  chatStore.updateSessions((sessions) => [session, ...sessions]);
  chatStore.setActiveSession(session.id);
  if (project) void projectHub.linkSessionToProject(project.id, session.id);
  // Opening this bot's conversation later looks for this id first.
  botManager.setBotConversationId(speakerId, session.id);
  return session;
}

/**
 * A bot "Ada Stone" with icon "★" and the company Tea gives "★ New Ada Chat (Tea)"; an unknown bot
 * gives "New Chat (Tea)".
 */
function titleFor(botId: string, project: ProjectRecord | null): string {
  const bot = botManager.getState().bots.find(({ id }) => id === botId);
  const suffix = project ? ` (${companyNameOf(project)})` : "";
  return bot ? `${bot.icon} New ${bot.name.split(/\s+/)[0]} Chat${suffix}` : `New Chat${suffix}`;
}

function welcome(model: Pick<ChatMessage, "provider" | "model">): ChatMessage {
  const { studioName, assistantName } = BrandConfig;
  return {
    id: newMessageId("welcome"),
    role: "assistant",
    content: `Welcome to **${studioName}**. I'm **${assistantName}** — you can talk to me out loud or type right here anytime.\n\nTell me what you'd like to design, code, or automate today.`,
    timestamp: Date.now(),
    ...model,
  };
}
