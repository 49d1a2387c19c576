/*
 * Keeps a phone's chats in step with the computer that it controls. A loop sends the ids of the
 * followed chats with the stamp last seen of each, and merges the messages that come back into the
 * chat store. Stamps are kept in storage and noted after the merge, so they stand for what has
 * arrived here. Fetching a single chat takes the same path with an empty stamp, after a session
 * has been made for it.
 */
import { z } from "zod";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { entriesByName } from "#common/stored/entries.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import { noteAnswered } from "#conversation/session/answered-at-home.ts";
import { chatsAreThere, chatStore, findSession } from "#conversation/session/chat-store.ts";
import type { ChatMessage, ChatSession, ListedChat } from "#conversation/session/chat-types.ts";
import { fleetCore } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { isSameChat, nameChatFromHere } from "#devices/fleet/remote/chat-names.ts";
import { chatNewsSchema, type ChatNewsRequest, type ToldChat } from "#devices/fleet/remote/chat-news.ts";
import { pauseUntilOnline } from "#devices/fleet/remote/pause-until-online.ts";
import { askPeer } from "#devices/fleet/remote/peer-calls.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { noteOpened } from "#workbench/mission/phone/chats-to-open.ts";
import type { ChatOfHome, ListedChatOfHome } from "#workbench/mission/phone/phone-mission.ts";
import { newSession } from "../sessions/new-session.ts";
import { takeListChange, tellListChanges } from "./list-changes-at-home.ts";
import { remoteWork } from "./remote-work.ts";
import { withToldMessages } from "./told-messages.ts";

const lookAgainMs = 3000;
/** While a reply grows. */
const soonMs = 1000;
const mostChats = 12;

/** What this phone has of its chats as they stand on its computer, by their ids. */
const stamps = storedRecord<Record<string, string>>({ key: "daravor_chats_at_home_v1", schema: entriesByName(z.string()), initial: {} });

/** On a phone: its chats go on here as they do on its computer, where its owner may write in them as well. */
export async function followChatsAtHome(signal: AbortSignal): Promise<void> {
  await chatsAreThere();
  while (!signal.aborted) {
    // A hidden page asks for nothing, but the loop goes on and looks again after the pause.
    if (!document.hidden) await look(signal);
    // A listed chat may have no messages loaded; it then counts as not at work.
    const isAtWork = followed().some(({ messages }) => messages?.some(({ isStreaming }) => isStreaming));
    await pauseUntilOnline(isAtWork ? soonMs : lookAgainMs, signal);
  }
}

/** The owner's word goes on in a chat of his computer: he finds it here from now on, if he hasn't got it already. */
export function takeChatOfHome({ id, title, botId }: ChatOfHome, details: Partial<ChatSession> = {}): void {
  // A second call for the same chat changes nothing, so `details` apply only when the session is
  // first made.
  if (chatStore.getState().sessions.some((chat) => isSameChat(id, chat.id))) return;
  const chat = newSession({ id: nameChatFromHere(id), title, botId, ...details });
  chatStore.updateSessions((chats) => [...chats, chat]);
  noteOpened(id);
}

/** Brings a chat that he has begun at his computer, with what was said there. Throws where the computer doesn't tell. */
export async function fetchChatOfHome(chat: ListedChatOfHome): Promise<void> {
  const { remoteControlTarget: computer } = fleetCore.getState();
  if (!computer) throw new Error("This phone doesn't work on your computer at the moment.");
  const answer = await askForNews(computer, [{ id: nameChatFromHere(chat.id), stamp: "" }]);
  if (!answer.ok) throw new Error(answer.error);
  const [told] = answer.value.chats;
  if (!told) throw new Error("This chat isn't on your computer any more.");
  const { companyName, updatedAt } = chat;
  // The session has to exist before `take`, which looks it up by id, and before `noteStamps`,
  // which drops stamps of chats it can't find.
  takeChatOfHome(chat, { companyName, createdAt: updatedAt, updatedAt });
  await take(told, nameOf(computer));
  noteStamps([told]);
}

function followed(): readonly ListedChat[] {
  const { sessions, activeSessionId } = chatStore.getState();
  const onScreen = findSession(activeSessionId);
  // The chat on screen goes first, so that the cut at twelve can't drop it, however far down the
  // list it stands.
  return [...new Set([...(onScreen ? [onScreen] : []), ...sessions])].slice(0, mostChats);
}

async function look(signal: AbortSignal): Promise<void> {
  const { remoteControlTarget: computer } = fleetCore.getState();
  if (!computer) return;
  // Changes made here are told before news is asked for. If that fails, the look goes on all the
  // same.
  await tellListChanges().catch(() => {});
  const known = stamps.getState();
  const chats = followed().map(({ id }) => ({ id, stamp: known[id] ?? "" }));
  if (chats.length === 0) return;
  const answer = await askForNews(computer, chats, signal);
  if (!answer.ok || signal.aborted) return;
  // Taken before the check for chats, as an answer may bring list changes and no messages.
  answer.value.changes.forEach(takeListChange);
  if (answer.value.chats.length === 0) return;
  for (const told of answer.value.chats) {
    const { isWrittenIn, isAnswered } = await take(told, nameOf(computer));
    // Only a message with a new id moves the chat's time. A reply that merely grows doesn't, so
    // the chat isn't dated anew at each look.
    if (isWrittenIn) chatStore.updateSession(told.id, (session) => ({ ...session, updatedAt: Date.now() }));
    if (isAnswered) noteAnswered(told.id);
  }
  // Noted only once all are merged. Were it done earlier, a merge that failed would leave a stamp
  // for messages that never got here.
  noteStamps(answer.value.chats);
}

function askForNews(computer: FleetDevice, chats: ChatNewsRequest["chats"], signal?: AbortSignal) {
  return askPeer(fleetCore, computer, "chat-news", chatNewsSchema, { body: { chats }, signal, isForDoor: true });
}

function noteStamps(chats: readonly ToldChat[]): void {
  const news = Object.fromEntries(chats.map(({ id, stamp }) => [id, stamp]));
  // Stamps of chats that are gone are dropped on the way. With {a: "1", b: "1"} stored and news
  // {b: "2", c: "1"}, where c isn't found, {a: "1", b: "2"} remains.
  stamps.update((current) => Object.fromEntries(Object.entries({ ...current, ...news }).filter(([id]) => findSession(id))));
}

/** Says what of it is new here. */
async function take(told: ToldChat, computer: string): Promise<{ isWrittenIn: boolean; isAnswered: boolean }> {
  const chat = await openChat(findSession(told.id));
  if (!chat) return { isWrittenIn: false, isAnswered: false };
  const before = new Map(chat.messages.map((message) => [message.id, message]));
  // Replies that work sent from here is still waiting for; the merge is told of them.
  const awaited = new Set(remoteWork.getState().map(({ replyId }) => replyId));
  chatStore.updateMessages(told.id, (messages) => withToldMessages(messages, told, { computer, awaited }));
  // Compares objects, not texts: a message counts as changed when the merge has put another object
  // in its place or added it.
  const changed = (findSession(told.id)?.messages ?? []).filter((message) => before.get(message.id) !== message);
  const replies = changed.filter(({ role, isStreaming }) => role === "assistant" && !isStreaming);
  // It has read pages there, and may repeat them.
  for (const { content } of replies) noteOutsideWords(told.id, computer, content);
  // True for a reply that was streaming before or wasn't here at all. One that was here and
  // finished gives false, even if its text has changed: with `isStreaming` undefined, `??` falls
  // to `!before.has(id)`, which is false.
  const isNews = ({ id }: ChatMessage) => before.get(id)?.isStreaming ?? !before.has(id);
  return { isWrittenIn: changed.some(({ id }) => !before.has(id)), isAnswered: replies.some(isNews) };
}
