import { escapePattern } from "../../text/escape-pattern.ts";
import { outsideTag } from "../outside-data.ts";

const ruledOutBefore =
  /(?<!\w)(?:do\s+not|don['’]?t|never|without|avoid|stop|refrain\s+from|not\s+to),?\s+(?:[\p{L},/-]+\s+){0,5}$/u;
const negationReach = 48;
const companionReach = 90;
const emptyWords = new Set(["the", "all", "api"]);
/** Its words are a site's: "shop.com/login" asks for no sign-in. */
const webAddress = /(?<!\w)(?:https?:\/\/|(?:[\w-]+\.)+[a-z]{2,}(?!\w))\S*?(?=[,.;:!?]*(?:\s|$))/g;
const outsideEnd = new RegExp(`</${outsideTag}[^<>]*>`);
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
    if (ruledOutBefore.test(text.slice(Math.max(0, index - negationReach), index))) continue;
    isNamed = true;
    if (!companion || companion.test(text.slice(index, index + companionReach))) return true;
  }
  return isNamed && prompt.length < shortPrompt;
}

function wholeWord(pattern: string, flags = ""): RegExp {
  return new RegExp(`(?<!\\w)${pattern}(?!\\w)`, flags);
}

function ownWordsOf(prompt: string): string {
  const pieces = prompt.toLowerCase().split(outsideEnd);
  const last = pieces.pop() ?? "";
  const before = pieces.map((piece) => piece.split(`<${outsideTag}`, 1)[0]);
  return [...before, last].join(" ").replace(/```[\s\S]*?```/g, " ").replace(webAddress, " ");
}
