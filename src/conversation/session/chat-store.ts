import { observable } from "#platform/state/observable.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { windowStore } from "#platform/storage/window-store.ts";
import { botOfWindow, isPanelWindow } from "#platform/windows/main-window.ts";
import type { ChatMessage, ListedChat } from "./chat-types.ts";

interface ChatState {
  /** The chat that was written in last comes first. */
  sessions: readonly ListedChat[];
  /** "" before there is a chat. */
  activeSessionId: string;
  /** The chat in which a turn runs, null while none does. */
  busySessionId: string | null;
  /** The stored chats are on their way. Until they are there, none may be begun in their place. */
  isLoading: boolean;
}

/** All that a reply says which the owner stopped before it had any words. */
export const stoppedReply = "Stopped.";

const activeSessionKey = "vyra_bot_active_session_id";

/** The chats that the owner has left last, and when. */
let left: readonly { sessionId: string; at: number }[] = [];
const mostLeft = 10;

const state = observable<ChatState>({ sessions: [], activeSessionId: "", busySessionId: null, isLoading: false });

/** The chats of this window. They are changed as they stand at that moment, never from a copy taken before an `await`. */
export const chatStore = {
  getState: state.getState,
  subscribe: state.subscribe,

  /** Puts the chats in their order; when the one on screen goes, the next takes its place. */
  updateSessions(change: (sessions: readonly ListedChat[]) => readonly ListedChat[]): void {
    state.update((current) => {
      const sessions = change(current.sessions);
      if (sessions === current.sessions) return current;
      return { ...current, sessions: sessions.toSorted((one, other) => other.updatedAt - one.updatedAt) };
    });
    const { sessions, activeSessionId } = state.getState();
    const isOpen = !activeSessionId || sessions.some(({ id }) => id === activeSessionId);
    if (!isOpen) chatStore.setActiveSession(sessions[0]?.id ?? "");
  },

  updateSession(sessionId: string, change: (session: ListedChat) => ListedChat): void {
    chatStore.updateSessions((sessions) => {
      const index = sessions.findIndex(({ id }) => id === sessionId);
      const session = sessions[index];
      return session ? sessions.with(index, change(session)) : sessions;
    });
  },

  updateMessages(sessionId: string, change: (messages: readonly ChatMessage[]) => ChatMessage[]): void {
    chatStore.updateSession(sessionId, (session) => withMessages(session, change));
  },

  appendMessages(sessionId: string, ...added: ChatMessage[]): void {
    chatStore.updateSession(sessionId, (session) => ({
      ...withMessages(session, (messages) => [...messages, ...added]),
      // Another window has deleted it, perhaps before the clock was set back: now it is wanted again.
      updatedAt: Math.max(Date.now(), (session.deletedAt ?? 0) + 1),
    }));
  },

  /** A field set to undefined is removed from the message. */
  patchMessage(sessionId: string, messageId: string, patch: Partial<ChatMessage>): void {
    const isMeant = ({ id }: ChatMessage) => id === messageId;
    if (!messagesHere(findSession(sessionId)).some(isMeant)) return;
    chatStore.updateMessages(sessionId, (messages) => messages.map((message) => (isMeant(message) ? { ...message, ...patch } : message)));
  },

  setActiveSession(activeSessionId: string): void {
    const { activeSessionId: before } = state.getState();
    if (before !== activeSessionId) left = [...left, { sessionId: before, at: Date.now() }].slice(-mostLeft);
    state.update((current) => (current.activeSessionId === activeSessionId ? current : { ...current, activeSessionId }));
    if (botOfWindow()) return;
    // A reload goes on with this window's chat, and the next window with the one that was on screen last.
    windowStore.write(activeSessionKey, activeSessionId);
    keyValueStore.write(activeSessionKey, activeSessionId);
  },

  setBusy(busySessionId: string | null): void {
    state.update((current) => (current.busySessionId === busySessionId ? current : { ...current, busySessionId }));
  },

  /** The chat that comes on screen with the stored ones is the active one from the beginning. */
  beginLoading(): void {
    state.update((current) => ({ ...current, activeSessionId: getCurrentChatSessionId(), isLoading: true }));
  },

  endLoading(): void {
    state.update((current) => {
      if (!current.isLoading) return current;
      const isThere = current.sessions.some(({ id }) => id === current.activeSessionId);
      return { ...current, activeSessionId: isThere ? current.activeSessionId : "", isLoading: false };
    });
  },
};

/**
 * For what counts with the stored chats. Calls `start` when they are there or won't come soon, at once where that is so;
 * `start` may give back what ends its work. Gives back what ends or cancels it.
 */
export function whenChatsAreThere(start: () => void | (() => void)): () => void {
  if (!state.getState().isLoading) return start() ?? (() => {});
  let end = state.subscribe(({ isLoading }) => {
    if (isLoading) return;
    end();
    end = start() ?? (() => {});
  });
  return () => end();
}

/** The same for what awaits them. */
export function chatsAreThere(): Promise<void> {
  return new Promise((resolve) => void whenChatsAreThere(resolve));
}

/** What this window has of a chat's messages. Whoever may mean a closed chat and needs them all opens it first, with `openChat`. */
export function messagesIn(sessionId: string): readonly ChatMessage[] {
  return messagesHere(findSession(sessionId));
}

/** Changes what this window has of the chat's messages. */
export function withMessages(chat: ListedChat, change: (messages: readonly ChatMessage[]) => ChatMessage[]): ListedChat {
  return chat.messages ? { ...chat, messages: change(chat.messages) } : { ...chat, newMessages: change(chat.newMessages ?? []) };
}

/** Of a closed chat those that were written since the list was loaded. */
export function messagesHere(chat: ListedChat | undefined): readonly ChatMessage[] {
  return chat?.messages ?? chat?.newMessages ?? [];
}

export function findSession(sessionId: string): ListedChat | undefined {
  return chatStore.getState().sessions.find(({ id }) => id === sessionId);
}

/** The chat that was on screen at that time: what the owner says is heard only once he has ended, and he may have gone on by then. */
export function chatOnScreenAt(time: number): string {
  return left.find(({ at }) => at > time)?.sessionId ?? state.getState().activeSessionId;
}

/** The chat on screen; "" when there is none. Where the chats aren't there, as in a pop-out, it is the one that was opened last. */
export function getCurrentChatSessionId(): string {
  const { activeSessionId } = chatStore.getState();
  const openedLast = (!botOfWindow() && ((!isPanelWindow() && windowStore.read(activeSessionKey)) || keyValueStore.read(activeSessionKey))) || "";
  // One that is there and not on screen was opened by another window.
  return activeSessionId || (findSession(openedLast) ? "" : openedLast);
}
