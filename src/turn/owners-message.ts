/*
 * Turns a routed message into a user message for a chat, and can write it there together with the
 * answers passed along. Both the plain builder and the check for pasted text feed the writer,
 * which adds the label and id from the options.
 */
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { isPastedWhole } from "#conversation/session/others-words.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import type { RoutedMessage } from "./routed-message.ts";
import { hasTypedWords, isOwnersPrompt, pastesFor, type SendChatOptions } from "./send-chat-options.ts";
import { nameChat } from "./sessions/name-chat.ts";

/** A prompt, as it stands in a chat. */
export function ownersMessage(kind: string, { text, ownersWords, attachments }: Pick<RoutedMessage, "text" | "ownersWords" | "attachments">, pasted: readonly string[] = []): ChatMessage {
  // An empty list leaves its key out altogether, and the attachments are copied into an array of
  // the message's own.
  return {
    id: newMessageId(kind),
    role: "user",
    content: text,
    ownersWords,
    ...(pasted.length > 0 && { pasted }),
    timestamp: Date.now(),
    ...(attachments.length > 0 && { attachments: [...attachments] }),
  };
}

/** A letter, perhaps: what he wants with it, he writes next. */
export function pastedWhole({ ownersWords }: Pick<RoutedMessage, "ownersWords">, options: SendChatOptions): Pick<ChatMessage, "isPastedWhole"> {
  return isPastedWhole(ownersWords, pastesFor(options)) ? { isPastedWhole: true } : {};
}

/** For a prompt that somebody else than a turn of this studio answers. Gives its id. */
export function writeOwnersMessage(kind: string, message: RoutedMessage, ...answers: ChatMessage[]): string {
  const { session, ownersWords, options } = message;
  const { compactDisplayLabel: displayLabel, pasted, messageId } = options;
  const label = displayLabel && { displayLabel, ...(hasTypedWords(options) && { hasTyped: true }) };
  // Later spreads win: an id from the options replaces the fresh one, so the id returned below is
  // the stored one. An empty label or id adds nothing.
  const prompt = { ...ownersMessage(kind, message, pasted), ...pastedWhole(message, options), ...label, ...(messageId && { id: messageId }) };
  chatStore.appendMessages(session.id, prompt, ...answers);
  if (isOwnersPrompt(options)) nameChat(session.id, ownersWords);
  return prompt.id;
}
