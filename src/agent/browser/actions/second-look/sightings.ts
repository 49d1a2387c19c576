import { escapePattern } from "#common/text/escape-pattern.ts";
import type { Reading } from "#conversation/limits/word-origins.ts";
import { recordAround } from "./record-around.ts";

/** A line in which a fact was read. */
interface Sighting {
  reading: Reading;
  lines: readonly string[];
  at: number;
  fact?: string;
}

const indicDigits = /[٠-٩۰-۹०-९]/g;
const zeros = [0x660, 0x6f0, 0x966];
const betweenDigits = /(?<=\d)(?:[ ()./'’\p{Pd}]{1,3}|,)(?=\d)/gu;

export function inLatinDigits(text: string): string {
  return text.replace(indicDigits, (digit) => {
    const code = digit.charCodeAt(0);
    return String(code - (zeros.findLast((zero) => zero <= code) ?? code));
  });
}

/** Numbers are the same in any spelling. */
export function asCompared(text: string): string {
  return inOneCase(text).replace(betweenDigits, "");
}

function inOneCase(text: string): string {
  return inLatinDigits(text).normalize("NFKC").toLowerCase();
}

/** "8,431.20 euros" is told as "8431", too. */
const cents = /(?<=\d)[.,]\d\d?(?![\d.,])/g;

const noCents = /(?<=\d)[.,]00(?!\d)/g;

interface Parts {
  lines: readonly string[];
  /** Each line as it stands, with its numbers in one spelling, and with its sums in whole numbers. */
  compared: readonly (readonly string[])[];
}
/** The studio's own list of a page's elements: its numbers stand for nothing in the page. */
export const ofStudio = /^\s*#\d+ /;
const partsByReading = new WeakMap<Reading, Parts>();

function partsOf(reading: Reading): Parts {
  const known = partsByReading.get(reading);
  if (known) return known;
  const lines = reading.text.split("\n").filter((line) => line.trim() && !ofStudio.test(line));
  const parts = { lines, compared: lines.map((line) => [...new Set([asCompared(line), asCompared(line.replace(cents, "")), inOneCase(line)])]) };
  partsByReading.set(reading, parts);
  return parts;
}

const fewestDigits = 5;
/** In front of these may stand the code of a country. */
const lastDigits = 8;

/** One for each reading that holds the fact. */
export function sightingsOf(fact: string, readings: readonly Reading[]): Sighting[] {
  // "250,00" for the 250 that he has named
  const plain = asCompared(fact.trim().replace(noCents, ""));
  // "9a78c3e1b2" is one word, and no telephone number.
  const digits = /@|\p{L}.*\p{L}/u.test(plain) ? "" : plain.replace(/\D/g, "").replace(/^0+/, "");
  const wanted = digits.length >= fewestDigits ? digits.slice(-lastDigits) : plain;
  const written = inOtherSigns(plain, digits);
  return readings.flatMap((reading) => {
    const { lines, compared } = partsOf(reading);
    const exact = compared.findIndex((forms) => forms.some((line) => holdsWhole(line, wanted, digits.length >= fewestDigits)));
    const at = exact < 0 && written ? lines.findIndex((line) => written.test(inOneCase(line).replace(anySigns, ""))) : exact;
    return at < 0 ? [] : [{ reading, lines, at, fact: fact.trim() }];
  });
}

/** Within a telephone number, but not between the cells of a table. */
const anySigns = /(?<=\d)[^\p{L}\p{N}|]{1,4}(?=\d)/gu;
/** A sign, or a word for it: "(at)", " punkt ". */
const signOrWord = "[^\\p{L}\\p{N}]{1,4}(?:\\p{L}{1,8}[^\\p{L}\\p{N}]{1,4})?";
const [fewestOfPhone, longestCountry] = [7, 3];

/** How people write an address or a telephone number that no program is to find: "m.meyer (at) post (dot) test", "0341 • 22 • 33" for "+49 341 2233". */
function inOtherSigns(plain: string, digits: string): RegExp | null {
  const whole = (text: string) => new RegExp(`(?<![\\p{L}\\p{N}])${text}(?![\\p{L}\\p{N}])`, "u");
  if (/^[^\s@]+@[^\s@]+\.\p{L}+$/u.test(plain)) return whole(plain.split(/[@.]/).map(escapePattern).join(signOrWord));
  const inCountry = Array.from({ length: longestCountry + 1 }, (_, code) => digits.slice(code)).filter((number) => number.length >= fewestOfPhone);
  return inCountry.length > 0 ? whole(`0?(?:${inCountry.join("|")})`) : null;
}

/** "100" isn't part of "R-1005". `mayGoBefore`: other digits may. */
function holdsWhole(line: string, wanted: string, mayGoBefore: boolean): boolean {
  const isDigit = (place: number) => /\d/.test(line.charAt(place));
  for (let at = line.indexOf(wanted); at >= 0; at = line.indexOf(wanted, at + 1)) {
    const end = at + wanted.length;
    const isCutBefore = !mayGoBefore && isDigit(at) && isDigit(at - 1);
    if (!isCutBefore && !(isDigit(end - 1) && isDigit(end))) return true;
  }
  return false;
}

/** What a fact belongs to: its record in a service's answer, else its line, with those above it that are too short to name that. */
export function entryAt({ lines, at, fact = "" }: Sighting): string {
  return recordAround(lines, at, fact) || lines.slice(Math.max(0, at - linesAbove), at + 1).join(" · ");
}

const linesAbove = 3;
