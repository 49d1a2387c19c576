import { isInPrompt } from "#bots/manager/bot-program.ts";
import { isOwnBot, type BotRecord } from "#bots/manager/bot-records.ts";
import { withoutQuotes } from "#common/text/without-quotes.ts";

/** What an own bot is told, with the new text in place of a sentence that no longer holds; null where it isn't told that. */
export function withSentenceReplaced(bot: BotRecord, outdated: string, text: string): string | null {
  const sentence = withoutQuotes(outdated.trim());
  const at = isOwnBot(bot) && sentence ? bot.systemPrompt.toLowerCase().indexOf(sentence.toLowerCase()) : -1;
  if (at < 0) return null;
  // It may have been taught that already, beside the old one.
  const replacement = isInPrompt(bot, text) ? "" : text;
  return `${bot.systemPrompt.slice(0, at)}${replacement}${bot.systemPrompt.slice(at + sentence.length)}`.trim();
}
