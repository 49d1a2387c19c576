import { chatStore, messagesHere } from "#conversation/session/chat-store.ts";

/** The owner's words to a program as a message of the chat in which he has written them. */
export function chatIdOfWords(bridgeMessageId: string): string {
  return `plat_u_${bridgeMessageId}`;
}

/** Chats that are closed aren't looked through. */
export function findChatOfWords(bridgeMessageId: string) {
  const wanted = chatIdOfWords(bridgeMessageId);
  return chatStore.getState().sessions.find((chat) => messagesHere(chat).some(({ id }) => id === wanted));
}
