import { withoutStreaming } from "#conversation/saving/chat-changes.ts";
import { chatsToForget } from "#conversation/saving/deleted-chats.ts";
import { noteListChange } from "#conversation/saving/list-changes.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import { rememberChat } from "#conversation/saving/saved-chats.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { chatsOfProject, projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { takeBackRouteQuestion } from "../relay/route-question.ts";
import { haltChat } from "../stop/halt-chat.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";

export function renameChatSession(sessionId: string, title: string): void {
  const name = title.trim();
  if (!name) return;
  chatStore.updateSession(sessionId, (session) => ({ ...session, title: name, isUntitled: false }));
  noteListChange(sessionId, { title: name });
}

/** A chat that is off the list. It is gone for good with `forget`, or when the window closes. */
export interface DeletedChat {
  title: string;
  /** Brings back all of it, and opens it if it was open. */
  restore: () => void;
  forget: () => void;
}

export function deleteChatSession(sessionId: string): DeletedChat | undefined {
  const session = findSession(sessionId);
  if (!session) return undefined;
  const wasOpen = chatStore.getState().activeSessionId === sessionId;
  const isAnswering = getRunningTurn()?.sessionId === sessionId;
  const recall = rememberChat(session);
  chatsToForget.update((ids) => [...ids, sessionId]);
  noteListChange(sessionId, { deletedAt: Date.now() });
  // Another window may remove it for good before the owner changes his mind here.
  void openChat(session);
  if (wasOpen) stayWithProjectOf(session);
  chatStore.updateSessions((sessions) => sessions.filter(({ id }) => id !== sessionId));
  const stopKeeping = () => chatsToForget.update((ids) => ids.filter((id) => id !== sessionId));
  return {
    title: session.title,
    restore() {
      const chat = recall();
      // It is back already where somebody has written in it in another window.
      if (!findSession(sessionId)) chatStore.updateSessions((sessions) => [...sessions, isAnswering ? asItEnded(chat) : chat]);
      stopKeeping();
      noteListChange(sessionId, { deletedAt: undefined });
      if (wasOpen) chatStore.setActiveSession(sessionId);
    },
    forget: stopKeeping,
  };
}

/** The chat that was written in last may be another company's, and his next words would go there. */
function stayWithProjectOf(chat: ListedChat): void {
  const { projects } = projectHub.getState();
  const next = chatsOfProject(projectOfChat(chat, projects)?.id, projects, chatStore.getState().sessions).find(({ id }) => id !== chat.id);
  if (next) chatStore.setActiveSession(next.id);
}

/** Its turn was stopped with it. */
function asItEnded(chat: ListedChat): ListedChat {
  return chat.messages ? { ...chat, messages: chat.messages.map(withoutStreaming) } : chat;
}

/** A chat that goes takes its turn along, also when another window deletes it. Gives back what ends that. */
export function endTurnsOfDeletedChats(): () => void {
  let known = chatStore.getState().sessions;
  return chatStore.subscribe(({ sessions }) => {
    const before = known;
    known = sessions;
    if (sessions.length >= before.length) return;
    const present = new Set(sessions.map(({ id }) => id));
    for (const { id } of before) if (!present.has(id)) endTurns(id);
  });
}

function endTurns(sessionId: string): void {
  const { routeClarification, directSendRetry } = turnState.getState();
  if (routeClarification?.options.sessionId === sessionId) takeBackRouteQuestion();
  if (directSendRetry?.message.session.id === sessionId) turnState.patch({ directSendRetry: null });
  haltChat(sessionId, "ui_stop_button");
}
