/*
 * Reduces a prompt to the words that tell something and parts them into subjects and actions.
 * Addresses go first, then short words and stop words, and what is left lands in exactly one of
 * the two lists. deedsIn narrows the actions to those that change or bring something.
 */
import { wordsIn } from "../text/words-in.ts";

const addresses = /[a-z][a-z\d+.-]*:\/\/\S+|\S+@\S+|(?<![\w.-])[\w-]+(?:\.[\w-]+)*\.[a-z]{2,}(?:\/\S*)?/gi;

/** Say nothing of what is to be done, whatever site it is on. */
const intentStopWords = new Set((
  "the and for with from into onto over under about after before again also all any are but can could did does done each every few get gets give "
  + "going had has have her here him his how its just like look make many may might more most much must need needs new next not now off one only "
  + "open opens other our out page pages please put right same see she should show site sites some someone take tell than that their them then there "
  + "these they thing things this those through today too try until use user using very via want wants was way web website well were what when where "
  + "yesterday tomorrow monday tuesday wednesday thursday friday saturday sunday which who whom whose why will with would yes yet you your yours click press tab tabs browser screen back list task work help let know check"
).split(" "));

/** Leave everything as it is. */
const lookUps = "search find filter sort harvest extract collect compare count".split(" ");

/**
 * Looking things up counts as an action here, which keeps "find a plumber" from passing as small
 * talk; deedsIn takes these words out again.
 */
const intentActionWords = new Set([...lookUps, ...(
  "export download upload import print create write prepare add edit update change modify rename "
  + "save delete remove archive restore copy move paste inject send reply forward share invite post publish submit approve reject assign schedule book "
  + "order buy pay refund cancel configure setup set enable disable restrict rotate generate apply fix switch login logout subscribe unsubscribe"
).split(" ")]);

export interface PromptIntentTokens {
  /** What the prompt is about. */
  featureTokens: string[];
  /** What is to be done with it. */
  actionTokens: string[];
}

export function tokenizePromptIntent(prompt: string): PromptIntentTokens {
  // The Set keeps the first of repeated words, so the order of the prompt is kept. From "export
  // the invoices and export clients" remain "export", "invoices" and "clients".
  const telling = [...new Set(wordsIn(prompt.replace(addresses, " ")))].filter((word) => word.length >= 3 && !intentStopWords.has(word));
  return {
    featureTokens: telling.filter((word) => !intentActionWords.has(word)),
    actionTokens: telling.filter((word) => intentActionWords.has(word)),
  };
}

/** What a task makes, changes or brings. */
export function deedsIn(text: string): string[] {
  // "find and export invoices" yields "export" alone, and a pure search yields an empty list.
  return tokenizePromptIntent(text).actionTokens.filter((word) => !lookUps.includes(word));
}
