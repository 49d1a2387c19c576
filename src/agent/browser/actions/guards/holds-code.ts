import { decoded } from "#common/text/decoded.ts";
import { withoutChance } from "#common/text/without-chance.ts";

const fewestDigits = 6;
const day = /^20\d\d(?:[01]\d(?:[0-3]\d)?)?$/;
const longestSyllable = 3.5;

/**
 * Whether a part of an address may stand for something that only its writer knows, such as an invitation or an order: "8f3a9d", "48213377",
 * "qkzjhfwp". A word too many only costs a look.
 */
export function holdsCode(text: string): boolean {
  return decoded(text).split(/[^\p{L}\p{N}]+/u).some(isCode);
}

function isCode(part: string): boolean {
  if (/^\d+$/.test(part)) return part.length >= fewestDigits && !day.test(part);
  const changes = part.match(/\d(?=\p{L})|\p{L}(?=\d)/gu)?.length ?? 0;
  if (withoutChance(part) === "…" || (changes >= 2 && part.length > 3)) return true;
  // "myAccountPage" has capitals, too.
  const syllables = part.split(/(?<=\p{Ll})(?=\p{Lu})/u);
  return /[bcdfghjklmnpqrstvwxz]{5}/i.test(part) || (syllables.length > 2 && part.length / syllables.length < longestSyllable);
}
