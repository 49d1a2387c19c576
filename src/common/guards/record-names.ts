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

const his = "(?:my|our|meine[mnrs]?|unsere[mnrs]?|mis|nuestr[ao]s|mes|nos|miei|mie|nostr[ei])";
const site = "(?<![\\p{L}\\d.@-])((?:[\\p{L}\\d-]{1,60}\\.){1,4}[a-z]{2,})(?![\\p{L}\\d])";
const account = "(?:accounts?|balance|mailbox|messages|profile|settings|subscriptions?|konto|guthaben|nachrichten|profil|abos?|cuenta|saldo|mensajes|perfil|compte|solde|conto|messaggi)(?!\\p{L})";
const hisRecords = new RegExp(`(?<!\\p{L})(?:${his} (?:\\p{L}+ ){0,2}(?:${subject}|${account})|${subject} (?:do|have|habe|haben|tengo|tenemos|ai-je|ho) (?:i|we|ich|wir)?(?!\\p{L}))[^.!?\\n]{0,40}?${site}`, "giu");
/** "Look up my customers in companies.test" says where others keep theirs. */
const lookingUp = /(?<!\p{L})(?:check|enter|look up|search(?: for)?|such\p{L}*|prüf\p{L}*|busca|cherche[rz]?|cerca)(?: \p{L}+){0,4}$/iu;

/** The sites of which the owner says that his records are there. */
export function sitesOfRecords(ownersWords: string): string[] {
  return [...ownersWords.matchAll(hisRecords)].flatMap(({ index, 0: words, 1: address = "" }) => {
    const isAtOthers = lookingUp.test(ownersWords.slice(Math.max(0, index - 40), index).trimEnd()) && /(?<!\p{L})(?:against|in|into|on|with|auf|bei|en|sur|su) \S+$/iu.test(words);
    return isAtOthers ? [] : [address];
  });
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
