import { knowBotsByName } from "#common/guards/owner/plain-words.ts";
import { namePattern } from "#common/text/escape-pattern.ts";

export const greeting = "(?:hey|hi|hello|hallo|hej|hola|oye|salut|ciao|ok|okay)[\\s,.!]+";

/** "Hey, will you come?" calls no Will: behind a greeting, these are names only before a pause. */
const everydayWords = new Set(
  "all art bill boss can chef coach dear doc everyone faith friend girl grace guy guys honey hope joy look love man mark may miss page pat rich rob sir sky sue sunny there this will you".split(" "),
);

interface BotCall {
  id: string;
  pattern: RegExp;
}

let calls: readonly BotCall[] = [];

/** To be called with all bots, and again whenever they change: each can be called by its name. */
export function callBotsByName(bots: readonly { id: string; name: string }[]): void {
  // "Hey Max Power" isn't for Max.
  const names = bots.flatMap(({ id, name }) => namesOf(name).map((part) => ({ id, part }))).toSorted((one, other) => other.part.length - one.part.length);
  knowBotsByName(names.map(({ part }) => part).filter((name) => !everydayWords.has(name.toLowerCase())));
  calls = names.map(({ id, part }) => {
    const before = everydayWords.has(part.toLowerCase()) ? "(?=\\s*(?:[,.!?]|$))" : "";
    return { id, pattern: new RegExp(`(?<!\\p{L})${greeting}${namePattern(part)}(?![\\p{L}\\p{N}])${before}`, "iu") };
  });
}

/** "Vyra Bot (Orsela)" has two. */
function namesOf(name: string): string[] {
  return name.split(/[()]/).map((part) => part.trim().replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, "")).filter((part) => part.length > 1);
}

/** Which bot is called, as by "Hey Max". */
export function findBotCall(text: string): BotCall | undefined {
  return calls.find(({ pattern }) => pattern.test(text));
}
