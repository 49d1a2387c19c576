import { being, passwordNames, whatFor } from "./spoken-password.ts";

/** "482 913", "G-482913", "4711" */
const number = /(?<![\p{L}\d#$€£+.,/_-])(?:\p{Lu}{1,3}-)?\d{2,8}(?:[ \u00a0-]\d{2,4}){0,3}(?![\p{L}\d_%€$£]|[.,:/-]\d)/gu;
const date = /^\d{4}-\d\d-\d\d$/;
/** Codes that name a thing to everybody, or a text for computers. */
const knownToAll = "(?:area|byte|country|error|exit|fehler|post(?:al)?|product|qr|quell|response|return|source|status|vs|zip)";
/** What lets somebody in: "code", "Einmalcode", "pin", but not "error code" or "barcode". */
const name = `(?:${passwordNames}|(?<!\\p{L})(?:otp|pin|tan)|(?<!${knownToAll}[ -]?)(?<!(?<!\\p{L})\\p{L}{1,3})c[oó]d(?:es?|ice|igos?)|код|验证码|コード)(?!\\p{L})`;
const signIn = "\\b(?:log|sign)[ -]?in\\b";
const anyName = new RegExp(`${name}|${signIn}`, "iu");
const marks = "(?:[-*•]\\s+)?[\"'*`“„«(]*";

/** As much of a text as tells what a number is. */
const longestLook = 60;
/** Longer than the numbers that stand in any talk about programs: ports, years, errors. */
const certainDigits = 6;

const namedJustBefore = new RegExp(`${name}["'*\`]*(?:${whatFor})?(?:\\s+(?:${being})\\s+|\\s*[:=：]\\s*)${marks}$`, "iu");
const besideName = new RegExp(`(?<!\\b(?:avec|con|mit|with)\\s+)${name}["'*\`]*\\s+${marks}$`, "iu");
const namedBefore = new RegExp(`${name}(?:\\s+|[^\\d]*(?:\\s(?:${being})\\s+|[:=：\\n]\\s*|[.!?]\\s+))${marks}$`, "iu");
const nameEnd = "(?=\\s*(?:[.,;:!?)\\n]|$)|\\s+(?:for|für|para|pour|to|zum?)\\s)";
const namedJustBehind = new RegExp(`^["'*\`”)]*\\s+(?:${being})\\s+(?:\\p{L}+\\s+){0,2}${name}${nameEnd}`, "iu");
const namedBehind = new RegExp(`^["'*\`”)]*\\s+(?:${being}|as|to)\\s[^.!?\\d\\n]*?(?:${name}${nameEnd}|${signIn})`, "iu");
/** Between two codes of a list. */
const listMarks = /^["'*`,;\s•-]*(?:\d{1,2}[.)]\s+)?["'*`]*$/;
/** "4711 lines", "2400 Zeilen" */
const countedThings = /^\s+(?!then\b)\p{L}{3,}[ns](?!\p{L})/iu;

/** One-time codes, pins and other numbers that let somebody in, as they stand in the text. */
export function findSpokenCodes(text: string): string[] {
  if (!anyName.test(text)) return [];
  let last = { end: 0, digits: 0 };
  return [...text.matchAll(number)].flatMap(({ index, 0: code }) => {
    const digits = code.replace(/\D/g, "").length;
    const before = text.slice(Math.max(0, index - longestLook), index);
    const behind = text.slice(index + code.length, index + code.length + longestLook);
    if (digits < 3 || digits > 10 || date.test(code)) return [];
    const isCertain = digits >= certainDigits && digits <= 8;
    const isNext = digits === last.digits && index - last.end < longestLook && listMarks.test(text.slice(last.end, index));
    const isTold = (namedJustBefore.test(before) || (isCertain && namedBefore.test(before))) && !countedThings.test(behind);
    const isNamed = digits > 3 && (besideName.test(before) || namedJustBehind.test(behind));
    if (!isNext && !isTold && !isNamed && !(isCertain && namedBehind.test(behind))) return [];
    last = { end: index + code.length, digits };
    return [code];
  });
}
