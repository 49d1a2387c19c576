import { closing, inPlainWords, opening } from "#common/guards/owner/plain-words.ts";
import { withoutQuotations } from "#common/text/without-quotations.ts";

const clauseEnd = /(?<![.!?;,:…\n])[.!?;,:…\n]+(?:\s|$)|\s(?:and|but|[–—-])\s/i;
const courtesyFirst = new RegExp(`^(?:(?!just planning)(?:${opening}|no(?! (?:longer|more) )|but)(?:\\s+|$))+`, "i");
const courtesyLast = new RegExp(`(?:(?:^|\\s+)(?:${closing}|yet|today|any ?more|too|again|at all)){1,6}$`, "i");

/** The parts of a text that can say something by themselves, without quotations and courtesies. */
export function clausesOf(text: string): string[] {
  return withoutQuotations(inPlainWords(text)).replaceAll("’", "'").split(clauseEnd)
    .map((clause) => clause.replace(/\s+/g, " ").trim().replace(courtesyFirst, "").replace(courtesyLast, "").replace(/(?<![.!?…])[.!?…]+$/, ""))
    .filter(Boolean);
}

/**
 * Phrases that count only where they fill their clause: "Don't change anything", and not "Don't change anything else in there". That needs
 * no list of exceptions. Each phrase is a pattern, in which an apostrophe may be missing.
 */
export function fillingClause(...phrases: string[]): RegExp {
  return new RegExp(`^(?:${phrases.join("|").replaceAll("'", "'?")})$`, "i");
}
