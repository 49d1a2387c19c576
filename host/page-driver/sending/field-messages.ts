import type { FocusedField } from "../focused-field.ts";

/** Whoever searches for more than that writes to somebody. */
const mostSearchWords = 6;

const personName =
  /(?:first|last|full|your|family|given|middle|contact|sur)[ _-]?name|(?:vor|nach|familien|ihr )name|pr[ée]nom|votre nom|apellido|(?:su|tu) nombre|cognome|(?:voor|achter)naam|nazwisko|фамилия|^[\s*:]*(?:name|nom|nombre|nome|naam|navn|namn|imię|имя|姓名|氏名|お?名前)[\s*:]*$/iu;
const phone = /phone|t[ée]l[ée]fo|телефон|電話|电话|whatsapp|(?:^|[^a-z])(?:tel|mobile?|handy|cell)(?:$|[^a-z])/iu;

const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });

/**
 * Whether a text tells somebody something: a look-up needs only choices, numbers, dates and a few words.
 * A long text is pasted later into a field that was emptied before, so there an empty one counts too.
 */
export function isMessage(text: string, field: Pick<FocusedField, "isForProse" | "title"> | null): boolean {
  const words = countWords(text);
  const digits = text.replace(/\D/g, "").length;
  if (words > mostSearchWords || text.includes("@") || (digits > 6 && /^\s*(?:\+|\(0)/.test(text))) return true;
  if (!field) return false;
  // Many parcels are tracked with one number on each line.
  if (field.isForProse) return words > 0 || !text.trim();
  return (words > 0 && personName.test(field.title)) || (digits > 5 && phone.test(field.title));
}

/** Numbers and codes such as "RR 123 456 789 DE" have none. */
function countWords(text: string): number {
  return [...segmenter.segment(text)].filter(({ segment }) => /\p{L}/u.test(segment) && !/\d|^[A-Z]{1,2}$/.test(segment)).length;
}
