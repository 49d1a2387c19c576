import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import { noteAnswered } from "#conversation/session/answered-at-home.ts";
import { chatsAreThere, chatStore, findSession } from "#conversation/session/chat-store.ts";
import type { ChatMessage, ListedChat } from "#conversation/session/chat-types.ts";
import { fleetCore } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { chatNewsSchema, type ToldChat } from "#devices/fleet/remote/chat-news.ts";
import { nameChatFromHere } from "#devices/fleet/remote/incoming-prompts.ts";
import { pauseUntilOnline } from "#devices/fleet/remote/pause-until-online.ts";
import { askPeer } from "#devices/fleet/remote/peer-calls.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { ChatOfHome } from "#workbench/mission/phone/phone-mission.ts";
import { newSession } from "../sessions/new-session.ts";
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
    if (!document.hidden) await look(signal);
    const isAtWork = followed().some(({ messages }) => messages?.some(({ isStreaming }) => isStreaming));
    await pauseUntilOnline(isAtWork ? soonMs : lookAgainMs, signal);
  }
}

/** The owner's word goes on in a chat of his computer: he finds it here from now on, if he hasn't got it already. */
export function takeChatOfHome({ id, title, botId }: ChatOfHome): void {
  const idHere = nameChatFromHere(id);
  if (chatStore.getState().sessions.some((chat) => chat.id === idHere || id.endsWith(`_${chat.id}`))) return;
  const chat = newSession({ id: idHere, title, botId });
  chatStore.updateSessions((chats) => [...chats, chat]);
}

function followed(): readonly ListedChat[] {
  const { sessions, activeSessionId } = chatStore.getState();
  const onScreen = findSession(activeSessionId);
  return [...new Set([...(onScreen ? [onScreen] : []), ...sessions])].slice(0, mostChats);
}

async function look(signal: AbortSignal): Promise<void> {
  const { remoteControlTarget: computer } = fleetCore.getState();
  const known = stamps.getState();
  const chats = followed().map(({ id }) => ({ id, stamp: known[id] ?? "" }));
  if (!computer || chats.length === 0) return;
  const answer = await askPeer(fleetCore, computer, "chat-news", chatNewsSchema, { body: { chats }, signal, isForDoor: true });
  if (!answer.ok || signal.aborted || answer.value.chats.length === 0) return;
  for (const told of answer.value.chats) await take(told, nameOf(computer));
  const news = Object.fromEntries(answer.value.chats.map(({ id, stamp }) => [id, stamp]));
  stamps.update((current) => Object.fromEntries(Object.entries({ ...current, ...news }).filter(([id]) => findSession(id))));
}

async function take(told: ToldChat, computer: string): Promise<void> {
  const chat = await openChat(findSession(told.id));
  if (!chat) return;
  const before = new Map(chat.messages.map((message) => [message.id, message]));
  const awaited = new Set(remoteWork.getState().map(({ replyId }) => replyId));
  chatStore.updateMessages(told.id, (messages) => withToldMessages(messages, told, { computer, awaited }));
  const changed = (findSession(told.id)?.messages ?? []).filter((message) => before.get(message.id) !== message);
  if (changed.some(({ id }) => !before.has(id))) chatStore.updateSession(told.id, (session) => ({ ...session, updatedAt: Date.now() }));
  const replies = changed.filter(({ role, isStreaming }) => role === "assistant" && !isStreaming);
  // It has read pages there, and may repeat them.
  for (const { content } of replies) noteOutsideWords(told.id, computer, content);
  const isNews = ({ id }: ChatMessage) => before.get(id)?.isStreaming ?? !before.has(id);
  if (replies.some(isNews)) noteAnswered(told.id);
}
