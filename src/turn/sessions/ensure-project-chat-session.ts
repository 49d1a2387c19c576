import { chatStore } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { botOfWindow } from "#platform/windows/main-window.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { botOnScreen } from "./bot-on-screen.ts";
import { defaultBotId, newSession } from "./new-session.ts";

/**
 * A project's own chat, made where there is none yet, and the list that it stands in. The owner keeps his bot, unless
 * another one has talked with him about the project and this one hasn't. In a bot's own window, no other one answers. `isOwnersTurn`: he turns to the
 * project himself, and nobody brings him news of it.
 */
export function ensureProjectChatSession(
  project: ProjectRecord,
  sessions: readonly ListedChat[],
  { isOwnersTurn = false } = {},
): { session: ListedChat; updatedSessions: readonly ListedChat[] } {
  const windowBot = botOfWindow();
  const botId = windowBot ?? botOnScreen()?.id ?? defaultBotId;
  const chats = sessions.filter((chat) => chat.projectId === project.id && (!windowBot || chat.botId === windowBot));
  // "New chat", and then the project that it is for.
  const onScreen = sessions.find(({ id }) => id === chatStore.getState().activeSessionId);
  const fitting = isOwnersTurn && onScreen && isUnused(onScreen) ? chats.filter(isUnused) : chats;
  const existing = fitting.find((chat) => chat.botId === botId) ?? fitting.find((chat) => !isUnused(chat)) ?? fitting[0];
  const title = `New Chat (${companyNameOf(project)})`;
  if (!existing) {
    const session = newSession({ title, isUntitled: true, botId }, project);
    return { session, updatedSessions: [session, ...sessions] };
  }
  if (existing.botId === botId || !isUnused(existing)) return { session: existing, updatedSessions: sessions };
  const session = { ...existing, title, botId };
  return { session, updatedSessions: sessions.with(sessions.indexOf(existing), session) };
}

/** In the list at once, so that two prompts for a company that has no chat yet don't make two. */
export function findProjectChat(project: ProjectRecord, occasion: { isOwnersTurn?: boolean } = {}): ListedChat {
  const { session, updatedSessions } = ensureProjectChatSession(project, chatStore.getState().sessions, occasion);
  chatStore.updateSessions(() => updatedSessions);
  return session;
}

function isUnused({ isUntitled, messages }: ListedChat): boolean {
  return Boolean(isUntitled) && messages?.length === 0;
}
