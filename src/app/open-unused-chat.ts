import { defaultStudioBotId } from "#bots/catalogue/official-bot-catalogue.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { botOnScreen } from "#turn/sessions/bot-on-screen.ts";
import { startNewChatSession } from "#turn/sessions/start-new-chat-session.ts";

/** Opens the chat that was begun last and never written in, or a new one: else they pile up in the list. */
export function openUnusedChat(): void {
  // On a phone, each bot's own chat opens by a tap on it.
  const botId = isPairedPhone() ? defaultStudioBotId : botOnScreen()?.id;
  const projectId = projectOnScreen()?.id;
  const unused = chatStore.getState().sessions.find(
    (chat) => chat.isUntitled && chat.messages?.length === 0 && chat.botId === botId && chat.projectId === projectId,
  );
  if (unused) chatStore.setActiveSession(unused.id);
  else startNewChatSession(botId);
}
