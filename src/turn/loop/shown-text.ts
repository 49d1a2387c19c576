import { cleanDisplayText } from "#conversation/protocol/display-text.ts";
import { isFromOutside } from "./actions-in-reply.ts";

/** What the owner reads of a reply. As long as plans have no screen of their own, they stand in it as Markdown. */
export function shownText(reply: string): string {
  const text = reply.replace(/<\/?vyra_plan\b[^<>]*>/gi, "\n\n");
  return cleanDisplayText(text, isFromOutside);
}

/** One text after the other, unless the first says it already. */
export function joinTexts(first: string, second: string): string {
  return first.includes(second) ? first : [first, second].filter(Boolean).join("\n\n");
}
