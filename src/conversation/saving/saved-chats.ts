import type { UnknownChat } from "#common/operations/chat-archive-operations.ts";
import { chatFact } from "../session/chat-fact.ts";
import { chatStore, findSession, getCurrentChatSessionId, messagesHere, messagesIn } from "../session/chat-store.ts";
import type { ChatMessage, ChatSession, ListedChat } from "../session/chat-types.ts";
import { composerDraft } from "../session/composer-draft.ts";
import { applyChatChange, applyChatChanges, asChange, findChatChange, withoutStreaming, type ChatChange } from "./chat-changes.ts";
import { chatsToForget, countAsLost } from "./deleted-chats.ts";

/** The chats as they are in the archive, by id. */
const saved = new Map<string, ListedChat>();

/** So long after a deletion, the window in which it was done may still offer to bring the chat back. */
const longestOfferMs = 600_000;

/** The chats to forget that were off the list before this window opened. */
const deletedEarlier = new Set<string>();
/** Those that another window has removed for good: nobody else has them any more. */
const removedElsewhere = chatFact<ListedChat | undefined>(undefined);

/** The chat that was on screen before this window opened. */
let lastOnScreen = "";
let tellLoaded: (chats: readonly ListedChat[]) => void = () => {};
/** The chats that the archive had when this window opened. */
export const chatsLoaded = new Promise<readonly ListedChat[]>((resolve) => (tellLoaded = resolve));

/** The chat on screen comes before the archive has listed the others. */
export function showFirstChat(chat: ChatSession): void {
  const { isLoading, activeSessionId } = chatStore.getState();
  if (!isLoading || activeSessionId !== chat.id || wasDeleted(chat) || !hasMessages(chat)) return;
  saved.set(chat.id, chat);
  chatStore.updateSessions((sessions) => [...sessions, chat]);
}

/** Gives back those for the list. */
export function setLoadedChats(chats: readonly ListedChat[]): readonly ListedChat[] {
  for (const chat of chats) saved.set(chat.id, chat);
  keepOffList(chats.filter(wasDeleted));
  lastOnScreen = getCurrentChatSessionId();
  tellLoaded(chats);
  const offList = new Set(chatsToForget.getState());
  return chats.filter(({ id }) => !offList.has(id));
}

/** The window that deleted them has crashed, or still offers to bring them back. */
function keepOffList(chats: readonly ListedChat[]): void {
  for (const chat of chats) {
    saved.set(chat.id, chat);
    deletedEarlier.add(chat.id);
  }
  chatsToForget.update((ids) => [...ids, ...chats.map(({ id }) => id)]);
}

export function wasDeleted({ deletedAt, updatedAt }: Pick<ListedChat, "deletedAt" | "updatedAt">): boolean {
  return deletedAt !== undefined && deletedAt >= updatedAt;
}

/** When this window closes, nobody can bring back any more what was deleted in it. */
export function forgetDeletedChats(): void {
  const mayComeBack = (id: string) => deletedEarlier.has(id) && (saved.get(id)?.deletedAt ?? 0) > Date.now() - longestOfferMs;
  chatsToForget.update((ids) => ids.filter(mayComeBack));
}

/** What the chats of this window have beyond the archive. */
export function findUnsavedChanges(): ChatChange[] {
  const { sessions } = chatStore.getState();
  const changed = sessions.map(findUnsavedChange).filter((change) => change !== null);
  // Asked with every word that streams in: mostly, the archive has just these chats.
  if (changed.length === 0 && saved.size === sessions.length) return [];
  const present = new Set(sessions.map(({ id }) => id));
  const isKept = (id: string) => present.has(id) || chatsToForget.getState().includes(id);
  const removed = [...saved.keys()].filter((id) => !isKept(id)).map((id) => ({ id, isRemoved: true }));
  // After a crash nobody could say any more that they were deleted.
  const leaving = [...saved.values()]
    .filter((chat) => !present.has(chat.id) && isKept(chat.id) && !wasDeleted(chat))
    // Written in before the clock was set back, it would count as written in since.
    .map(({ id, updatedAt }) => ({ id, deletedAt: Math.max(Date.now(), updatedAt) }));
  return [...removed, ...leaving, ...changed];
}

export function findUnsavedChange(chat: ListedChat): ChatChange | null {
  const before = saved.get(chat.id);
  if (before === chat) return null;
  const change = findChatChange(before, chat);
  // The same object needs no second look.
  if (!change) saved.set(chat.id, chat);
  return change;
}

/** What gives back a chat as it is now, with all that other windows write into it from now on. */
export function rememberChat(chat: ListedChat): () => ListedChat {
  const unsaved = findChatChange(saved.get(chat.id), chat);
  return () => {
    const archived = saved.get(chat.id) ?? removedElsewhere.get(chat.id);
    return archived ? (applyChatChange(archived, { id: chat.id, ...unsaved, deletedAt: null }) ?? chat) : chat;
  };
}

/** Whether a change is no more than text that streams in; the next one will have it too. */
export function isOnlyStreaming({ id, messages = [], ...rest }: ChatChange): boolean {
  const known = messagesHere(saved.get(id));
  const isStreamed = messages.every((message) => message.isStreaming && known.some((other) => other.id === message.id));
  return messages.length > 0 && isStreamed && Object.keys(rest).length === 0;
}

export function countAsSaved(changes: readonly ChatChange[]): void {
  for (const change of changes) {
    const before = saved.get(change.id);
    const chat = applyChatChange(before, change);
    if (chat) saved.set(change.id, chat);
    else saved.delete(change.id);
    if (before && !chat && chatsToForget.getState().includes(change.id)) removedElsewhere.set(change.id, before);
  }
}

/**
 * The shell's archive doesn't have these chats. One that another browser has deleted goes here too, unless something was
 * said in it since: then it is saved as a whole, and so is every open one when the archive has lost a chat. Answers
 * whether it has: then its list is another one, too.
 */
export function settleUnknown(unknownChats: readonly UnknownChat[], changes: readonly ChatChange[]): boolean {
  for (const { id, isRemoved } of unknownChats) {
    const known = new Set(messagesHere(saved.get(id)).map((message) => message.id));
    const isWrittenIn = changes.some((change) => change.id === id && change.messages?.some((message) => !known.has(message.id)));
    if (isWrittenIn || (!isRemoved && findSession(id)?.messages)) saved.delete(id);
    else if (isRemoved) chatStore.updateSessions((sessions) => sessions.filter((chat) => chat.id !== id));
    else dropChats((chat) => chat.id === id);
  }
  const hasLost = unknownChats.some(({ isRemoved }) => !isRemoved);
  if (hasLost) for (const { id, messages } of [...saved.values()]) if (messages) saved.delete(id);
  return hasLost;
}

/** The archive doesn't have them, which isn't the owner's wish: nothing is to be removed there. */
function dropChats(isMeant: (chat: ListedChat) => boolean): void {
  for (const chat of [...saved.values()]) if (isMeant(chat)) saved.delete(chat.id);
  countAsLost(chatStore.getState().sessions.filter(isMeant).map(({ id }) => id));
  chatStore.updateSessions((sessions) => (sessions.some(isMeant) ? sessions.filter((chat) => !isMeant(chat)) : sessions));
}

/** Opens a chat with its messages from the archive, which may have none of it any more. What is unsaved here stays so. */
export function takeOverMessages(chatId: string, archived: ChatSession | undefined): void {
  const before = saved.get(chatId);
  const shown = findSession(chatId);
  if ((shown ?? before)?.messages) return;
  if (!archived) {
    dropChats(({ id }) => id === chatId);
    // What was said in it since is all that is left.
    if (shown && messagesHere(shown).length > 0) {
      chatStore.updateSessions((sessions) => applyChatChanges(sessions, [{ ...asChange(shown), isClosed: false }]));
    }
    return;
  }
  const own = shown && findChatChange(before, shown);
  const { coldMessageCount = null } = archived;
  // Another window may have told already of what was written after the archive was read.
  const whole = applyChatChange(archived, { ...(before && asChange(before)), id: chatId, coldMessageCount });
  if (!whole) return;
  saved.set(chatId, whole);
  chatStore.updateSession(chatId, () => (own && applyChatChange(whole, own)) || whole);
}

/** Of those that are here already, the window that writes them may have told more since. */
export function withUnknownMessages(change: ChatChange): ChatChange {
  const known = new Set(messagesHere(saved.get(change.id)).map(({ id }) => id));
  return { ...change, messages: change.messages?.filter(({ id }) => !known.has(id)) ?? [] };
}

/** Takes over what another window has saved. What is unsaved here is done again on top of it. */
export function takeOverSaved(changes: readonly ChatChange[]): void {
  const ids = new Set(changes.map(({ id }) => id));
  const own = findUnsavedChanges().filter(({ id }) => ids.has(id));
  const deleted = [...ids].flatMap((id) => saved.get(id) ?? []).filter(wasDeleted);
  countAsSaved(changes);
  chatStore.updateSessions((sessions) => applyChatChanges(applyChatChanges(sessions, changes), own));
  // Another window has brought them back, or still had them on its list, and somebody has written in them there.
  showAgain(deleted.flatMap(({ id }) => saved.get(id) ?? []).filter((chat) => !wasDeleted(chat)));
  const { activeSessionId, sessions } = chatStore.getState();
  const isBegun = sessions.some(hasMessages);
  // As if this window had opened only now, unless the owner is about to begin something here.
  if (!activeSessionId && isBegun && !composerDraft.getState().text) openLastChat();
}

function showAgain(chats: readonly ListedChat[]): void {
  const missing = chats.filter(({ id }) => !findSession(id));
  if (missing.length > 0) chatStore.updateSessions((sessions) => [...sessions, ...missing]);
}

/** Opens the chat that was on screen before this window opened, or else the last one that was written in. */
export function openLastChat(): void {
  const { sessions } = chatStore.getState();
  const last = findSession(lastOnScreen) ?? sessions.find(hasMessages) ?? sessions[0];
  if (last) chatStore.setActiveSession(last.id);
}

export function hasMessages({ messages }: ListedChat): boolean {
  return messages === undefined || messages.length > 0;
}

/** The chats of which this window has messages: all, or those that were written into a closed one. */
export function idsOfChatsHere(): string[] {
  return [...saved.values()].filter((chat) => chat.messages ?? chat.newMessages).map(({ id }) => id);
}

/** Takes over chats as the archive has them, some of them older than what this window knows of their end. */
export function takeOverMissed(archived: readonly ListedChat[]): void {
  const listed = new Map(archived.map((chat) => [chat.id, chat]));
  dropChats((chat) => !listed.has(chat.id) && !chat.messages && !chat.newMessages);
  for (const chat of [...saved.values()]) if (chat.messages) saved.set(chat.id, asLeftIn(listed.get(chat.id), chat));
  keepOffList(archived.filter((chat) => wasDeleted(chat) && !saved.has(chat.id)));
  takeOverSaved(archived.flatMap((chat) => (wasDeleted(chat) ? [] : (missedOf(chat) ?? []))));
}

/** The host may have come back with an older copy of its archive: what that lacks of an open chat is saved again. */
function asLeftIn(archived: ListedChat | undefined, known: ChatSession): ChatSession {
  // When it is asked to change one that it doesn't have, it tells whether somebody has deleted that.
  if (!archived) return { ...known, updatedAt: 0 };
  // Another window has moved the missing ones to the cold archive.
  const isCut = (archived.coldMessageCount ?? 0) > (known.coldMessageCount ?? 0);
  if (!archived.messages || isCut) return known;
  const there = new Set(archived.messages.map(({ id }) => id));
  const isLeft = ({ id, isColdReceipt }: ChatMessage) => there.has(id) || isColdReceipt;
  return known.messages.every(isLeft) ? known : { ...known, messages: known.messages.filter(isLeft) };
}

function missedOf(chat: ListedChat): ChatChange | null {
  const known = saved.get(chat.id);
  if (!known) return asChange(chat);
  const ended = new Set(messagesHere(known).filter((message) => !message.isStreaming).map(({ id }) => id));
  // One that this window has taken off its list stays off.
  const { createdAt: _, messages: all = [], ...facts } = asChange(chat);
  const messages = all.filter((message) => !message.isStreaming || !ended.has(message.id));
  const { isClosed: _closed, ...fields } = facts;
  const isNews = messages.length > 0 || Object.entries(fields).some(([field, value]) => known[field as keyof ListedChat] !== value);
  return isNews ? { ...facts, messages } : null;
}

/** Takes over what another window could not save before it ended: now it is for this one to do. */
export function takeOverUnsaved(changes: readonly ChatChange[]): void {
  const wasMissing = !findSession(lastOnScreen);
  chatStore.updateSessions((sessions) => applyChatChanges(sessions, changes.map(asItEnded)).filter((chat) => !wasDeleted(chat)));
  if (wasMissing && findSession(lastOnScreen)) chatStore.setActiveSession(lastOnScreen);
}

function asItEnded(change: ChatChange): ChatChange {
  const known = new Map(messagesIn(change.id).map((message) => [message.id, message]));
  const messages = change.messages?.map((message) => {
    const archived = known.get(message.id);
    // A text that was still streaming when it was noted is older than one that has ended, or got further.
    const isOlder = archived && message.isStreaming && (!archived.isStopped || archived.content.length >= message.content.length);
    if (isOlder) return archived;
    // There was no room for large files. The archive may have got them all the same.
    return withoutStreaming(archived?.attachments ? { ...message, attachments: archived.attachments } : message);
  });
  return messages ? { ...change, messages } : change;
}
