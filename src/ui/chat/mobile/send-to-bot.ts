import { botManager } from "#bots/manager/bot-manager.ts";
import { addSpokenWords, returnToComposer, takeDraft } from "#conversation/session/composer-draft.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { openBotConversationIn } from "#turn/sessions/open-bot-conversation.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { sendComposerContents } from "../composer/sending/send-composer-contents.ts";
import { needsProviderKey } from "../start/needs-provider-key.ts";

/** Gives the active bot what the owner has written, and shows the chat in which it answers. */
export function sendDraftToActiveBot(): void {
  // It would stay behind in the chat that was open.
  const draft = takeDraft();
  const isReady = turnToActiveBot();
  const begunThere = takeDraft();
  returnToComposer([draft]);
  if (isReady) sendComposerContents(getCurrentChatSessionId(), (...message) => void sendChatMessage(...message));
  returnToComposer([begunThere]);
}

export function sayToActiveBot(text: string): void {
  if (turnToActiveBot()) void sendChatMessage(text);
  else addSpokenWords(text);
}

/** False without a model: then the words wait in the chat's own composer, which says what is missing. */
function turnToActiveBot(): boolean {
  const bot = botManager.getActiveBot();
  // Who has spoken from here goes on in the chat that he sees.
  if (bot && frameLayout.getState().phoneTab !== "chat") openBotConversationIn(projectOnScreen(), bot);
  frameLayout.uncoverChat();
  return !needsProviderKey(loadSettings());
}
