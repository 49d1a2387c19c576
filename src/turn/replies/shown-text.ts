import { parseJson } from "#common/text/parse-json.ts";
import { cleanDisplayText } from "#conversation/protocol/display-text.ts";
import { isOnlyShown } from "./actions-in-reply.ts";

/** What the owner reads of a reply. */
export function shownText(reply: string): string {
  const text = cleanDisplayText(reply, isOnlyShown);
  return answerInJson(text) ?? text;
}

/** Small models that act in JSON may answer so as well: {"answer":"It costs 4."} */
function answerInJson(text: string): string | undefined {
  const value = /^\{\s*"(?:final_?)?(?:answer|reply|response|text)"\s*:\s*"[^]*"\s*\}$/i.test(text) ? parseJson(text) : undefined;
  const [answer, ...more] = Object.values(value ?? {});
  return typeof answer === "string" && more.length === 0 && !isOnlyShown(value) ? answer.trim() : undefined;
}

/** One text after the other, unless the first says it already. */
export function joinTexts(first: string, second: string): string {
  if (first && second.startsWith(`${first}\n`)) return second;
  return first.includes(second) ? first : [first, second].filter(Boolean).join("\n\n");
}

/** Whether a text ends with a question to the owner. */
export function isAsking(text: string): boolean {
  return /[?？]\W*$/.test(text);
}
