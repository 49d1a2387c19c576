import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { buildCardContextPrompt } from "#workbench/card-context/card-prompt.ts";
import { isAboutCard } from "#workbench/card-context/visual-card.ts";
import type { RoutedMessage } from "./routed-message.ts";

/** The text with which part of an app the owner is working on, where he has locked or picked one. */
export function withCardContext({ text, session, options, place: { card } }: Pick<RoutedMessage, "text" | "session" | "options" | "place">): string {
  if (options.hiddenSystemTrigger || options.bridgeTaskId || !text || text.includes("[ACTIVE VISUAL IDE CARD CONTEXT]") || !isAboutCard(card)) return text;
  noteOutsideWords(session.id, "a card of the app", buildCardContextPrompt(card, ""));
  return buildCardContextPrompt(card, text);
}
