import { createId } from "#common/ids.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { composerDraft, returnToComposer, takeDraft } from "#conversation/session/composer-draft.ts";
import { laterPart } from "#platform/later-part.ts";
import { comingChat } from "../../coming-chat.ts";
import { outgoingMessages } from "./outgoing-messages.ts";
import type { SendMessage } from "./send-composer-contents.ts";

const sending = laterPart(() => import("./send-composer-contents.ts"));

/**
 * Sends what stands in the text field. In the first moments, when nothing can be sent yet, it waits in sight, and goes as if
 * the owner pressed Enter then. False when it stays where it is.
 */
export function sendDraft(sessionId: string, onSend: SendMessage, note = ""): boolean {
  if (sending.now) return sending.now.sendComposerContents(sessionId, onSend, note);
  const { text, attachments, pills } = composerDraft.getState();
  if (!text.trim() && attachments.length + pills.length === 0) return false;
  const chat = comingChat();
  const early = { ...takeDraft(), id: createId("out"), sessionId: chat ? "" : sessionId, label: text.trim() };
  outgoingMessages.update((messages) => [...messages, early]);
  const send = () => sending.use(({ sendComposerContents }) => {
    // He may have stopped it.
    if (!outgoingMessages.getState().includes(early)) return;
    outgoingMessages.update((messages) => messages.filter((other) => other !== early));
    const typedSince = takeDraft();
    returnToComposer([early]);
    sendComposerContents(early.sessionId || chatStore.getState().activeSessionId, onSend, note);
    // Behind what stays there, such as a message that holds a secret.
    returnToComposer([takeDraft(), typedSince]);
  });
  void Promise.resolve(chat).then(send);
  return true;
}
