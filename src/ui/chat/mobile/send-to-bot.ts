import { botManager } from "#bots/manager/bot-manager.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { openBotConversation } from "#turn/sessions/open-bot-conversation.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { sendComposerContents } from "../composer/sending/send-composer-contents.ts";
import { needsProviderKey } from "../start/needs-provider-key.ts";

/** Gives the active bot what the owner has written, and shows the chat in which it answers. */
export function sendDraftToActiveBot(): void {
  const bot = botManager.getActiveBot();
  if (bot) openBotConversation(bot);
  frameLayout.uncoverChat();
  // Without a model it waits in the chat's own composer, which says what is missing.
  if (needsProviderKey(loadSettings())) return;
  sendComposerContents(getCurrentChatSessionId(), (...message) => void sendChatMessage(...message));
}
