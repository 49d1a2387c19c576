import { tokenizePromptIntent } from "#common/prompts/task-words.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { textForOthers } from "../hive/outgoing/words-for-others.ts";
import { namePlaceholder } from "../sites/learned-text.ts";
import { parseSiteUrl } from "../sites/site-address.ts";

/** What tells one record of a site from the others: "/clients/12", "?client_id=a1b2". */
const recordId =
  /(?<=\/)(?:\d+|[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}|[\da-f]{20,}|[^/?#]+@[^/?#]+)(?![a-z\d])|(?<=[?&]\w*id=)[^&#]+/gi;

const nameInSentence = /(?<=(?<!\p{L})(?:at|by|for|from|of|to|with) |[\p{Ll}\d,] \p{Lu}[\p{L}'’-]* )\p{Lu}\p{Ll}+/gu;
const fullName = /^\p{Lu}[\p{L}'’.-]*(?: \p{Lu}[\p{L}'’.-]*)+$/u;

/**
 * What a click was aimed at. Many lists call their links by the customers to whose pages they lead: such a name isn't kept, and
 * neither is one for which the owner has asked, nor that of a company of his: the next task may be another one's.
 */
export function aimToKeep(
  label: string, urlBefore: string, urlAfter: string, prompt = "", companies: readonly string[] = [],
): { exactText: string; targetUrlPattern?: string } {
  if (companies.some((company) => isCalled(label, company))) return { exactText: namePlaceholder };
  const isRecord = opensRecord(urlBefore, urlAfter);
  const isAskedFor = fullName.test(label) && wordsIn(label).some((word) => wordsIn(prompt).includes(word));
  if (!(isRecord || isAskedFor) || textForOthers(label)) return { exactText: label };
  return { exactText: namePlaceholder, ...(isRecord && { targetUrlPattern: parseSiteUrl(urlAfter).urlPathPattern }) };
}

/** "Tea Shop Ltd" is Tea Shop, but "Oak tables" may be a page of any shop, and so may "Orders", whatever else he calls so. */
function isCalled(label: string, company: string): boolean {
  const shown = label.trim().toLowerCase();
  const name = company.trim().toLowerCase();
  return name.includes(" ") ? `${shown} `.startsWith(`${name} `) : name !== "" && shown === name && !textForOthers(label);
}

/** Whether a step has led to a customer, an order or the like that wasn't open before. */
export function opensRecord(urlBefore: string, urlAfter: string): boolean {
  const known = recordsIn(urlBefore);
  return recordsIn(urlAfter).some((record) => !known.includes(record));
}

/** The words of a prompt that say what is to be done, or that stand in `known` too. All others may be somebody's name. */
export function impersonalWords(prompt: string, known: string): string[] {
  const { featureTokens, actionTokens } = tokenizePromptIntent(prompt);
  const deeds = tokenizePromptIntent(withoutNames(prompt)).actionTokens;
  const stems = new Set(wordsIn(known).map(stemOf));
  const isKept = (word: string) => deeds.includes(word) || ([...featureTokens, ...actionTokens].includes(word) && stems.has(stemOf(word)));
  return [...new Set(wordsIn(prompt))].filter(isKept);
}

/** Nothing is posted where the owner asks for "the orders of Hotel Post". */
export function withoutNames(prompt: string): string {
  return prompt.replace(nameInSentence, " ");
}

/** "invoice" and "invoices" are one word. */
export function stemOf(word: string): string {
  return word.length > 3 ? word.replace(/s$/, "") : word;
}

function recordsIn(address: string): string[] {
  if (!URL.canParse(address)) return [];
  const { pathname, search, hash } = new URL(address);
  return (pathname + search + hash).match(recordId) ?? [];
}
