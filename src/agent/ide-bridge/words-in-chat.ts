import { findChatsNaming } from "#conversation/saving/open-chats.ts";
import { chatStore, messagesHere } from "#conversation/session/chat-store.ts";

/** By the id of the words, where a search has found them: their chat may be closed, or have archived them since. */
const sought = new Map<string, string>();

/** The chat in which the owner has written these words to a program. Chats that are closed aren't looked through. */
export function findChatOfWords(bridgeMessageId: string) {
  const isMeant = ({ toProgram }: { toProgram?: string }) => toProgram !== undefined && toProgram === bridgeMessageId;
  return chatStore.getState().sessions.find((chat) => chat.id === sought.get(bridgeMessageId) || messagesHere(chat).some(isMeant));
}

/** Looks through all chats. */
export async function seekChatOfWords(bridgeMessageId: string) {
  const found = findChatOfWords(bridgeMessageId) ?? (await findChatsNaming(`"toProgram":"${bridgeMessageId}"`, true))[0];
  if (found) sought.set(bridgeMessageId, found.id);
  return found;
}
