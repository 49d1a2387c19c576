/*
 * Opens a chat for the owner to write in. The part that picks it loads on demand and waits for the
 * stored chats; meanwhile the chat is uncovered and the composer focused.
 */
import { whenChatsAreThere } from "#conversation/session/chat-store.ts";
import { laterPart } from "#platform/later-part.ts";
import { openChatWith } from "#ui/chat/coming-chat.ts";
import { focusComposer } from "#ui/chat/composer/focus-composer.ts";
import { frameLayout } from "#ui/frame/frame-layout.ts";

const opening = laterPart(() => import("./open-unused-chat.ts"));

export function openNewChat(): void {
  openChatWith(opening, ({ openUnusedChat }) => void whenChatsAreThere(openUnusedChat));
  frameLayout.uncoverChat();
  focusComposer();
}
