import { botManager } from "#bots/manager/bot-manager.ts";
import { returnToComposer } from "#conversation/session/composer-draft.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { openBotConversation } from "#turn/sessions/open-bot-conversation.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { holdsBackSecret } from "../secure/secure-block.ts";
import { needsProviderKey } from "../start/needs-provider-key.ts";

/** Gives the active bot a prompt, and shows the chat in which it answers. */
export function sendToActiveBot(text: string): void {
  const bot = botManager.getActiveBot();
  if (bot) openBotConversation(bot);
  frameLayout.uncoverChat();
  // The chat's own composer says what is missing.
  if (needsProviderKey(loadSettings()) || holdsBackSecret(text)) returnToComposer([{ text, attachments: [] }]);
  else void sendChatMessage(text);
}
