import { providerKeyPattern } from "#common/guards/data-safety/scrub-sensitive-text.ts";

const uuid = "[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}";

/**
 * The placeholders stand in addresses too, where other characters would be percent-encoded, and no
 * pattern finds them again. The order counts: what comes first is not seen by the rest.
 */
const personal: readonly [RegExp, string][] = [
  [/(?<![\w.+-])[\w.+-]+(?:@|%40)[\w-]+(?:\.[\w-]+)+/g, ":email"],
  [new RegExp(providerKeyPattern, "g"), ":secret"],
  [/\bBearer\s+[\w.~+/-]{20,}=*/gi, ":secret"],
  [new RegExp(`(?<![\\w-])(?:${uuid}|[0-9a-f]{24,})(?![\\w-])`, "gi"), ":id"],
  // Card and social security numbers.
  [/(?<![\w.-])(?:\d{4}(?:[ -]\d{4}){3}|\d{4}[ -]\d{6}[ -]\d{5}|\d{13,19}|\d{3}-\d{2}-\d{4})(?![\w-])/g, ":id"],
  [/(?<![\w.-])(?:\+\d[\d ().-]{7,}\d|(?:1[ .-])?(?:\(\d{3}\) ?|\d{3}[ .-])\d{3}[ .-]\d{4})(?![\w-])/g, ":phone"],
];

/** Stands for somebody's name, whoever it is the next time. */
export const namePlaceholder = ":name";

/** Takes personal data and secrets out of what was learned on a page, before it is kept or shared. */
export function anonymizeLearnedText(text: string): string {
  return personal.reduce((result, [pattern, placeholder]) => result.replace(pattern, placeholder), text);
}

/** Keeps a text in one line, and takes the effect from tags in which the program itself speaks to the model. */
function normalizeLearnedText(text: string): string {
  return text.replace(/[\s\p{Cc}]+/gu, " ").replace(/<(?=\s*\/?\s*(?:vyra_|think|untrusted_external_data))/gi, "‹").trim();
}

/** What may be kept of a text that a page, a prompt or another installation gave; "" for what is none. */
export function cleanLearnedText(text: unknown): string {
  return typeof text === "string" ? normalizeLearnedText(anonymizeLearnedText(text)) : "";
}
