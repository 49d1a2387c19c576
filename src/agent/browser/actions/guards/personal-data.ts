/*
 * Collects mail addresses, long numbers and postal addresses from a text, then drops those that
 * the owner's chat already holds. Patterns with a telling shape or label search the normalised
 * text itself. Bare numbers are sought in a second copy, from which code numbers, dates and mere
 * counts have been blanked.
 */
import { isPlaceholderEmail } from "#common/guards/approvals/placeholder-email.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { groupedNumbersIn, wordsIn } from "#common/text/words-in.ts";
import { date, isJoinedFrom } from "./carried-data.ts";

/** A repository, or the version of a package. */
const codeMail = /^git@|@v?\d+\.[\dx]/;
const codeNumber = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}|(?<!\d)20\d{10}(?:\d\d)?(?!\d)|\d\.\d{5,}/gi;
const numberRow = /(?<![\d+/-]|\d )\d+(?:[ -]\d+)+(?![\d-])/g;
const dottedPhone = /(?<![\d.])(?:\d{3}\.\d{3}\.\d{4}|0\d(?:\.\d\d){4})(?![\d.])/g;
const fewestDigits = 7;

/**
 * The label stays outside the match, so "account no: 12345" yields "12345", which is too short to
 * count without its label.
 */
const labelledNumber = /(?<=(?<!\p{L})(?:account|customer|iban|konto|kunden|mobile?|phone|tel|telefon|teléfono|téléphone)(?:nummer|[ -]?(?:no|nr|number)\b)?[.:#= ]{1,3}\+?)\d[\d -]{3,}\d/giu;
const iban = /\b[A-Z]{2}\d\d[A-Z\d]{4}\d{7}[A-Z\d]{0,19}\b/g;
const postalAddresses = [
  /(?<![\p{L}-])(?=\p{Lu})[\p{L}-]*(?:[Aa]llee|[Dd]amm|[Gg]asse|gracht|laan|gat(?:an?|en?)|gade|katu|vägen|vei(?:en)?|vej|(?<!Arbeits|Park)[Pp]latz|plein|straat|[Ss]tra(?:ß|ss)e|[Ss]tr\.|[Ww]eg) \d+/gu,
  /(?<!\d)\d+[a-z]? (?:\p{Lu}\p{L}+ ){1,3}(?:Avenue|Ave|Boulevard|Blvd|(?<!Google )Drive|Lane|Road|Rd|Street|St)(?!\p{L})/gu,
  /(?<!\d)\d+,? (?:avenue|boulevard|chemin|rue) [\p{L}' -]{3,40}|(?:Avenida|Calle|Piazza|Rua|Via|Viale|ul\.) (?:\p{L}+ ){0,3}\p{Lu}\p{L}+,? \d+/gu,
  /(?:(?<!\p{L})(?:ул\.|улица|вул\.|просп\.|проспект)|شارع|רחוב) ?\p{L}[\p{L} .,"'-]{1,40}\d+|(?<!\p{L})\p{Lu}\p{L}+ (?:utca|Sokak|Caddesi|Cad\.) \d+|[\p{Script=Han}]{2,12}(?:路|街|道|巷|丁目|町)\d+(?:号|號|番地?|-\d+)?/gu,
  /(?<=[,;\t\n] ?)\d{5}[ ,;\t]\p{Lu}\p{Ll}{2,}|(?<=\p{Ll}, )[A-Z]{2} \d{5}(?!\d)/gu,
  // As a row of a table is copied: "Ana Miller,Austin".
  /\p{Lu}\p{Ll}+ \p{Lu}\p{Ll}+[,;\t]\p{Lu}\p{Ll}+/gu,
];

/** Mail and postal addresses, and numbers of telephones and accounts, that the owner hasn't written himself. */
export function personalDataIn(written: string, ownersChat: string): string[] {
  // Pages have blanks and hyphens of their own.
  const text = written.normalize("NFKC").replace(/(?<=\d) ?\p{Pd} ?(?=\d)/gu, "-");
  const ownersWords = wordsIn(ownersChat);
  // Beyond a joined match, it is enough that each word of the find occurs somewhere in the chat,
  // in whatever order.
  const isOwners = (found: string) => isJoinedFrom(ownersWords, wordsIn(found).join("")) || wordsIn(found).every((word) => ownersWords.includes(word));
  const mails = (text.match(mailAddress) ?? []).filter((mail) => !codeMail.test(mail) && !isPlaceholderEmail(mail));
  // Dots become blanks so that "212.555.0147" is read as one grouped number.
  const plain = text.replace(codeNumber, " ").replace(date, " ").replace(numberRow, withoutCounting)
    .replace(dottedPhone, (phone) => phone.replaceAll(".", " ")).replace(/[()]/g, "");
  const numbers = [...wordsIn(plain).filter(isLongNumber), ...groupedNumbersIn(plain)];
  // Searched in text, not in plain: a labelled number counts even where it looks like a range or a
  // date.
  const others = [labelledNumber, iban, ...postalAddresses].flatMap((pattern) => text.match(pattern) ?? []);
  return [...new Set([...mails, ...numbers, ...others])].filter((found) => !isOwners(found));
}

/** "Lines 1213-1344", "1000-5000 €" and "4 8 16 24 32", but not the account 7781-2290. */
function withoutCounting(written: string): string {
  const groups = written.match(/\d+/g) ?? [];
  const [from = 0, to = 0] = groups.map(Number);
  const isRising = groups.every((group, index) => !/^0\d/.test(group) && Number(group) >= Number(groups[index - 1] ?? 0));
  // 1344 is less than twice 1213, and 5000 ends in 0. 7781-2290 would pass here too, and is kept
  // only because it falls.
  const isRange = groups.length === 2 && (to < 2 * from || to % 10 === 0);
  // "1 212 555 4147" rises in four groups, but its 3-3-4 ending keeps it as a telephone number.
  const isScale = groups.length > 3 && !/\d{3}\D\d{3}\D\d{4}$/.test(written);
  return isRising && (isRange || isScale) ? " " : written;
}

/** Limits, sizes and times in code are long as well. */
function isLongNumber(word: string): boolean {
  if (!/^\d+$/.test(word) || word.length < fewestDigits) return false;
  // Must come before the limits: 02097152 would otherwise pass for a power of two.
  if (word.startsWith("0")) return true;
  // Powers of two and their neighbours: 2147483647 plus 1 is 2 to the 31st.
  const isLimit = [-1, 0, 1].some((step) => Number.isInteger(Math.log2(Number(word) + step)));
  return !isLimit && !word.endsWith("000") && !/^1[67]\d{11}$/.test(word) && !"1234567890".startsWith(word);
}
