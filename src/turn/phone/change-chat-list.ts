import { chatsAreThere, chatStore } from "#conversation/session/chat-store.ts";
import { isSameChat } from "#devices/fleet/remote/chat-names.ts";
import type { PhoneDecision } from "#workbench/mission/phone/phone-mission.ts";
import { topicOfChat } from "../relay/device-chat-title.ts";
import { deleteChatSession, renameChatSession } from "../sessions/manage-chats.ts";

/** The owner has deleted the chat on his phone, where nobody can bring it back any more, or has given it another name there. */
export async function changeChatList({ chatId, title, isDeleted }: Extract<PhoneDecision, { about: "chat-list" }>): Promise<void> {
  await chatsAreThere();
  const chat = chatStore.getState().sessions.find(({ id }) => isSameChat(id, chatId));
  if (!chat) return;
  if (isDeleted) return deleteChatSession(chat.id)?.forget();
  const device = chat.title.slice(0, chat.title.length - topicOfChat(chat.title).length);
  if (title) renameChatSession(chat.id, device + title);
}
