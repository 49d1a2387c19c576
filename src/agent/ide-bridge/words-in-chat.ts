import { chatStore, messagesHere } from "#conversation/session/chat-store.ts";

/** The chat in which the owner has written these words to a program. Chats that are closed aren't looked through. */
export function findChatOfWords(bridgeMessageId: string) {
  return chatStore.getState().sessions.find((chat) => messagesHere(chat).some(({ toProgram }) => toProgram !== undefined && toProgram === bridgeMessageId));
}
