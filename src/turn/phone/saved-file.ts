import { fileName } from "#common/text/file-name.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import { getColdArchive } from "#conversation/memory/cold-archive.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { isSameChat } from "#devices/fleet/remote/chat-names.ts";
import { toDataUrl } from "#platform/data-url.ts";
import { fetchLocalFile } from "#platform/fetch-local-file.ts";
import type { SavedFileOfChat } from "#workbench/mission/phone/phone-mission.ts";

const largestFile = 50_000_000;
const mostArchived = 500;
const noFile = "This file isn't on your computer any more.";

/** Only what a reply in that chat has saved: a phone names no place on this computer. */
export async function readSavedFile({ chatId, name }: SavedFileOfChat): Promise<string> {
  const chat = await openChat(chatStore.getState().sessions.find(({ id }) => isSameChat(id, chatId)));
  const pathIn = (messages: readonly ChatMessage[] = []) => messages.flatMap(({ savedFiles = [] }) => savedFiles).findLast((saved) => fileName(saved) === name);
  const path = pathIn(chat?.messages) ?? (chat?.coldMessageCount ? pathIn(await readArchived(chat.id)) : undefined);
  if (!path) throw new Error(noFile);
  const file = await fetchLocalFile(path);
  if (!file) throw new Error(noFile);
  if (file.size > largestFile) throw new Error("This file is too large for your phone. It stays on your computer.");
  return toDataUrl(file);
}

/** Each finished task leaves little of its chat here, while the phone goes on showing the rest. */
async function readArchived(sessionId: string): Promise<ChatMessage[]> {
  return (await getColdArchive().loadPage({ sessionId, offset: 0, limit: mostArchived })).messages;
}
