import { escapePattern } from "../../text/escape-pattern.ts";
import type { Reach } from "../../tools/tool-facts.ts";
import { reachRules } from "../reach-rules.ts";
import { withoutOpening } from "./owners-speech.ts";

const negation =
  /(?<!\w)(?:do\s+not|don['’]?t|never|without|avoid|stop|refrain\s+from|not\s+to)\s+(?:[\p{L},/-]+\s+){0,5}$/u;
const negationReach = 48;
const companionReach = 90;
const emptyWords = new Set(["the", "all", "api"]);
/** Its words are a site's: "shop.com/login" asks for no sign-in. */
const webAddress = /(?<!\w)(?:https?:\/\/|(?:[\w-]+\.)+[a-z]{2,}(?!\w))\S*?(?=[,.;:!?]*(?:\s|$))/g;
/** A prompt this short means the one thing it names. */
const shortPrompt = 240;

/** Whether the owner asked for a risky step in words of their own: neither quoted from outside nor code. */
export function hasExplicitUserIntent({
  userPrompt,
  matchedPhrase,
  hasInjectionTaint,
}: {
  userPrompt: string;
  /** What was recognised as the request, such as "delete the invoices". */
  matchedPhrase: string;
  hasInjectionTaint: boolean;
}): boolean {
  const prompt = userPrompt.trim();
  const [keyWord = "", ...others] = matchedPhrase.trim().toLowerCase().split(/\s+/);
  if (hasInjectionTaint || !prompt || !keyWord) return false;

  const text = ownWordsOf(prompt);
  const companions = others.filter((word) => word.length >= 3 && !emptyWords.has(word));
  const companion = companions.length > 0 ? wholeWord(`(?:${companions.map(escapePattern).join("|")})s?`) : null;
  let isNamed = false;
  for (const { index } of text.matchAll(wholeWord(escapePattern(keyWord), "g"))) {
    if (negation.test(text.slice(Math.max(0, index - negationReach), index))) continue;
    isNamed = true;
    if (!companion || companion.test(text.slice(index, index + companionReach))) return true;
  }
  return isNamed && prompt.length < shortPrompt;
}

/** "Read how to run scripts and build apps" asks for reading alone; "Read how it is built, and run the tests" for both. */
const passing = /(?<![\p{L}\p{N}_-])(?:how|wie|cómo|comment)(?![\p{L}\p{N}_-]).*?(?=, *(?:and|then|und|dann|y|luego|et|puis)(?![\p{L}\p{N}_-])|$)/gu;
/** All that follows may be somebody else's wish. */
const reported = /(?<![\p{L}\p{N}_-])(?:who|whose|says?|said|(?:ask|tell)s?(?! (?:\p{L}+ ){1,3}(?:bot|assistant)(?!\p{L}))|wer|sagt|quién|dice|qui|dit)(?![\p{L}\p{N}_-])/u;

/**
 * The first request for one kind of work in the owner's own words, such as "run the tests"; "" for none. `work` are patterns of
 * a verb with its object. A word in passing asks for nothing: "Read the news about the new build".
 */
export function findRequest(prompt: string, work: readonly RegExp[]): string {
  // What is quoted counts as one word.
  const text = ownWordsOf(prompt).replace(/["“]([^"“”]*)["”]/g, (_, quoted: string) => quoted.replace(/[^\p{L}\p{N}]+/gu, "-"));
  for (const sentence of text.split(/[.!?;]+(?=\s|$)|\n+/)) {
    const [asked = ""] = withoutOpening(sentence).replace(passing, "").split(reported, 1);
    for (const clause of asked.split(/,|(?<![\p{L}\p{N}_-])(?:and|then|but|und|aber|y|luego|pero|et|puis|mais|e|poi|и)(?![\p{L}\p{N}_-])/u)) {
      const request = withoutOpening(clause).trim();
      const found = work.map((pattern) => pattern.exec(request)?.[0]).find(Boolean);
      if (found) return found;
    }
  }
  return "";
}

/** Whether an owner's words ask for such a thing at all. */
export function isRequested(reach: Reach, ownersWords: string): boolean {
  const { requests = [], isAbout, requestsAboutIt = [] } = reachRules[reach];
  const matchedPhrase = findRequest(ownersWords, isAbout?.test(ownersWords) ? [...requests, ...requestsAboutIt] : requests);
  return hasExplicitUserIntent({ userPrompt: ownersWords, matchedPhrase, hasInjectionTaint: false });
}

function wholeWord(pattern: string, flags = ""): RegExp {
  return new RegExp(`(?<!\\w)${pattern}(?!\\w)`, flags);
}

function ownWordsOf(prompt: string): string {
  const pieces = prompt.toLowerCase().split(/<\/untrusted_external_data_[^<>]*>/);
  const last = pieces.pop() ?? "";
  const before = pieces.map((piece) => piece.split("<untrusted_external_data_", 1)[0]);
  return [...before, last].join(" ").replace(/```[\s\S]*?```/g, " ").replace(webAddress, " ");
}
