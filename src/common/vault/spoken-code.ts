import { withoutPublicCodes } from "./public-codes.ts";
import { secretNames } from "./secret-names.ts";
import { being, whatFor } from "./spoken-password.ts";

const digitWord = "(?:zero|oh|one|two|three|four|five|six|seven|eight|nine|null|eins|zwei|drei|vier|fünf|sechs|sieben|acht|neun)";
const written = [
  // "482913-112233-445566"
  "\\d{4,8}(?:-\\d{4,8}){1,7}",
  // "482 913", "G-482913", "4711"
  "(?:\\p{Lu}{1,3}-)?\\d{2,8}(?:[ \\u00a0-]\\d{2,4}){0,3}",
  // "4 7 1 1"
  "\\d(?:(?:[ \\u00a0-]|, )\\d){3,9}",
  // "X7K2QF", but not "ES2022"
  "(?=\\p{Lu}*\\d+\\p{Lu})[\\p{Lu}\\d]{5,10}",
  `${digitWord}(?:[ -]|, )${digitWord}(?:(?:[ -]|, )${digitWord}){1,8}`,
].join("|");
const number = new RegExp(`(?<![\\p{L}\\d#$€£+.,/_-])(?:${written})(?![\\p{L}\\d_%€$£]|[.,:/-]\\d)`, "gu");
const isKey = /^\d{4,8}(?:-\d{4,8})+$/;
const date = /^\d{4}-\d\d-\d\d$/;
/** What lets somebody in: "code", "Einmalcode", "pin". */
const name = `(?:${secretNames.password}|(?<!\\p{L})(?:combination|cv[cv]2?|kombination|otp|pin|puk|tan)|geheimzahl|(?:access|secret|security|verification) number|(?:backup|recovery) key|c[oó]d(?:es?|ice|igos?)(?:\\s+d['’]\\p{L}+)?|код|验证码|コード)(?!\\p{L})`;
const is = `(?:${being}|are|sind|son|sont)`;
const signIn = "\\b(?:(?:log|sign)[ -]?in|verify)\\b";
const anyName = new RegExp(`${name}|${signIn}`, "iu");
const marks = "(?:[-*•]\\s+)?[\"'*`“„«(]*";

/** As much of a text as tells what a number is. */
const longestLook = 60;
/** Longer than the numbers that stand in any talk about programs: ports, years, errors. Those have no line of their own. */
const certainDigits = 6;

const sign = "\\s*[:=：][\"'*`]*\\s*";
/** " for the door of the shop" */
const itsDoor = "\\s+(?:at|for|of|on|to|auf|de[rs]?|del|du|für|para|pour|von|zu[mr]?)\\s[^.!?:=\\d\\n]{1,40}?";
const namedJustBefore = new RegExp(`${name}["'*\`]*(?:${whatFor}|${itsDoor})?(?:\\s+${is}\\s+|${sign})${marks}$`, "iu");
const besideName = new RegExp(`${name}["'*\`]*\\s+${marks}$`, "iu");
const namedBefore = new RegExp(`${name}(?:\\s+|[^\\d]*(?:\\s${is}\\s+|${sign}|\\n\\s*|[.!?]\\s+))${marks}$`, "iu");
const nameEnd = "(?=\\s*(?:[.,;:!?)\\n]|$)|\\s+(?:for|für|para|pour|to|zum?)\\s)";
const namedJustBehind = new RegExp(`^["'*\`”)]*\\s+${is}\\s+(?:\\p{L}+\\s+){0,2}${name}${nameEnd}`, "iu");
const namedBehind = new RegExp(`^["'*\`”)]*\\s+(?:${is}|as|to)\\s[^.!?\\d\\n]*?(?:${name}${nameEnd}|${signIn})`, "iu");
/** Between two codes: list marks, or " for the door and ". */
const betweenCodes = /^(?:["'*`,;\s•-]*(?:\d{1,2}[.)]\s+)?["'*`]*|["'*`]*\s+(?:at|for|für|para|pour)\s[^.!?\d\n]{1,40}(?:,|\s(?:and|et|und|y))\s+["'*`]*)$/;
const lineStart = /\n["'*`\s•-]*$/;
const lineEnd = /^["'*`.]*[^\S\n]*(?:\n|$)/;
/** "4711 lines", "2400 Zeilen" */
const countedThings = /^\s+(?!then\b)\p{L}{3,}[ns](?!\p{L})/iu;

/** One-time codes, pins and other numbers that let somebody in, as they stand in the text. */
export function findSpokenCodes(text: string): string[] {
  if (!anyName.test(text)) return [];
  const told = withoutPublicCodes(text);
  let last = { end: 0, digits: 0 };
  return [...told.matchAll(number)].flatMap(({ index, 0: code }) => {
    const digits = lengthOf(code);
    const before = told.slice(Math.max(0, index - longestLook), index);
    const behind = told.slice(index + code.length, index + code.length + longestLook);
    if (digits < 3 || (digits > 10 && !isKey.test(code)) || date.test(code)) return [];
    const isCertain = (digits >= certainDigits && digits <= 8) || (digits > 3 && lineStart.test(before) && lineEnd.test(behind));
    const isNext = digits === last.digits && index - last.end < longestLook && betweenCodes.test(told.slice(last.end, index));
    const isTold = (namedJustBefore.test(before) || (isCertain && namedBefore.test(before))) && !countedThings.test(behind);
    const isNamed = digits > 3 && (besideName.test(before) || namedJustBehind.test(behind));
    if (!isNext && !isTold && !isNamed && !(isCertain && namedBehind.test(behind))) return [];
    last = { end: index + code.length, digits };
    return [code];
  });
}

function lengthOf(code: string): number {
  return /\d/.test(code) ? code.replace(/[^\p{L}\d]/gu, "").length : code.split(/\P{L}+/u).length;
}
