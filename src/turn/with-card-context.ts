import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { buildCardContextPrompt } from "#workbench/card-context/card-prompt.ts";
import { getCardContext } from "#workbench/card-context/card-context-store.ts";
import type { RoutedMessage } from "./routed-message.ts";
import { isOwnersPrompt } from "./send-chat-options.ts";

/** The text with which part of an app the owner is working on, where he has locked or picked one. */
export function withCardContext({ text, session, options }: Pick<RoutedMessage, "text" | "session" | "options">): string {
  if (!isOwnersPrompt(options) || !text || text.includes("[ACTIVE VISUAL IDE CARD CONTEXT]")) return text;
  const card = getCardContext().activeCard;
  if (!card?.scopeLockEnabled && !card?.pickedElement) return text;
  noteOutsideWords(session.id, "a card of the app", buildCardContextPrompt(card, ""));
  return buildCardContextPrompt(card, text);
}
