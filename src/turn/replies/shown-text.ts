import { cleanDisplayText } from "#conversation/protocol/display-text.ts";
import { isOnlyShown } from "./actions-in-reply.ts";

/** What the owner reads of a reply. */
export function shownText(reply: string): string {
  return cleanDisplayText(reply, isOnlyShown);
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
