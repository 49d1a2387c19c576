import { buildCardContextPrompt } from "#workbench/card-context/card-prompt.ts";
import { getCardContext } from "#workbench/card-context/card-context-store.ts";
import { isOwnersPrompt, type SendChatOptions } from "./send-chat-options.ts";

/** Tells the model which part of an app the owner is working on, where he has locked or picked one. */
export function withCardContext(text: string, options: SendChatOptions): string {
  if (!isOwnersPrompt(options) || !text || text.includes("[ACTIVE VISUAL IDE CARD CONTEXT]")) return text;
  const card = getCardContext().activeCard;
  return card && (card.scopeLockEnabled || card.pickedElement) ? buildCardContextPrompt(card, text) : text;
}
