import { wordsIn } from "../text/words-in.ts";

const subject =
  "(?:clients?|customers?|guests|members|patients?|tenants?|students|employees|staff|suppliers?|vendors?|contacts|leads|invoices?|payments|payroll|payslips?|inbox|"
    + "kunden?|mitglieder|mieter|mitarbeiter|lieferant(?:en)?|rechnung(?:en)?|zahlungen|posteingang|clientes?|proveedor(?:es)?|facturas?|pagos|fournisseurs?|factures?|paiements|clienti|fornitori|fatture)(?!\\p{L})";
const named = new RegExp(`(?<!\\p{L})${subject}`, "iu");
/** Shops speak of "customer reviews", "2 guests" and "secure payments". */
const headed = new RegExp(`(?:^|[\\n|])[^\\p{L}\\p{N}\\n|]*(?:(?:all|my|our|your|alle|meine|mis|mes) )?${subject}(?! (?:also|care|get|only|questions?|reviews?|save|service|support))`, "iu");

/** Whether a page or a file holds records of people or of their money: so its path or its first lines say. */
export function holdsRecords(path: string, head: string): boolean {
  return named.test(path) || headed.test(head);
}

const capitalised = "\\p{Lu}[\\p{L}'’-]+";
const start = "(?<![\\p{L}\\p{N}'’-])";
const anyName = new RegExp(`${start}${capitalised}`, "gu");
const fullName = new RegExp(`${start}${capitalised}(?: (?:(?:de|del|der|di|la|van|von|&) ){0,2}${capitalised})+`, "gu");

/**
 * By word, in small letters: whether it belongs to a full name, such as "Karl Otto". The others may be those of towns and streets.
 * Capitals tell names, so what also stands there in small letters is none.
 */
export function namesIn(records: string): Map<string, boolean> {
  // In addresses, names are written small.
  const small = new Set(records.replace(/(?<!\S)\S*[@/]\S*/g, " ").match(/(?<![\p{L}\p{N}])\p{Ll}+/gu));
  const wordsOf = (pattern: RegExp) => (records.match(pattern) ?? []).flatMap(wordsIn).filter((word) => word.length > 2 && !small.has(word) && !named.test(word));
  return new Map([...wordsOf(anyName).map((word) => [word, false] as const), ...wordsOf(fullName).map((word) => [word, true] as const)]);
}
