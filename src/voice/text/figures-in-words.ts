/**
 * Rewrites figures in a sentence so that they are read aloud sensibly. Decimal commas are first
 * turned into points, so the later patterns meet one notation. Then the text takes one of two
 * chains of replacements: the English one adds words such as "thousand" and "PM", the other keeps
 * to figures and currency names. Each replacement works on the result of the one before, so their
 * order matters.
 */
const currencies: Readonly<Record<string, readonly [one: string, many: string, part: string]>> = {
  $: ["dollar", "dollars", "cents"], "£": ["pound", "pounds", "pence"], "€": ["euro", "euros", "cents"],
};
/**
 * The leading space lets these stand directly behind the number, like the " million" that amount
 * captures from the text.
 */
const scales: Readonly<Record<string, string>> = { k: " thousand", m: " million", bn: " billion" };
const factors: Readonly<Record<string, number>> = { k: 1e3, m: 1e6, bn: 1e9 };
/** Not the "12" of "€12,50" */
const amount = "(\\d+(?:,\\d{3})*)(?:\\.(\\d+))?(?![.,]?\\d)(?:\\s?(k|m|bn)(?![\\p{L}\\p{N}])|( (?:thousand|million|billion)))?";
/**
 * A country's letters go with the sign, so A$20 and US$20 are both plain dollars.
 */
const signFirst = new RegExp(`(?:\\b(?:AU?|CA?|NZ|US))?([$£€])\\s?${amount}`, "giu");
const signLast = new RegExp(`(?<![\\d.,])${amount}\\s?([£€])`, "giu");
/** As most of Europe writes them: "1.250,50 €" */
const withComma = "(\\d{1,3}(?:\\.\\d{3})+|\\d+),(\\d\\d)(?![.,]?\\d)";
/**
 * Two alternatives, for a sign before or after, so the figures land in groups 1 and 2 or in 3 and
 * 4.
 */
const commaAmount = new RegExp(`(?<=[$£€]\\s?)${withComma}|(?<![\\d.,])${withComma}(?=\\s?[£€])`, "gu");
const thousandsByDots = /(?<![\d.,])\d{1,3}(?:\.\d{3})+(?![\d.]*\d)/g;
/** "$5-10" */
const amountToAmount = /([$£€])\s?(\d[\d,.]*)\s?[-–]\s?[$£€]?(?=\d)/g;

const isoDate = /(?<![\d-])(\d{4})-(0\d|1[0-2])-([0-2]\d|3[01])(?![\d-])/g;
/**
 * Both separators must be the same. Leading zeros go, but day and month keep their places, as the
 * figures don't tell which is which.
 */
const otherDate = /(?<![\d/.-])0?(\d{1,2})([/.-])0?(\d{1,2})\2(\d{4})(?![\d/])/g;
/**
 * Just hours that look like a 24-hour clock: 9:15 and 10:30 stay as they are.
 */
const timeOfDay = /(?<![\d:.])(0\d|1[3-9]|2[0-3]):([0-5]\d)(?![\d:]|\s?[ap]\.?m\b)/gi;

const telephone = /(?<![\p{L}\d.,/-])(?:(?:\+|\(?0)\d[\d ()/-]{5,}\d|(?:1[ -])?\(?\d{3}\)?[ .-]\d{3}[.-]\d{4})(?![\p{L}\d])/gu;
/** "INV-2026-0042" is no range. */
const hyphenInCode = /(?<=\p{Lu}-?\d+)-(?=\d)|(?<=\d)-(?=0\d)/gu;

/** For the local voice, which reads "$50K" as "dollar fifty K", "€5" as "euros five", and "555-123-4567" as "555 to 123 to 4567". */
export function figuresInWords(text: string, isEnglish = true): string {
  const plain = text.replace(commaAmount, (_, ...parts: string[]) => `${(parts[0] ?? parts[2] ?? "").replaceAll(".", "")}.${parts[1] ?? parts[3]}`);
  return isEnglish ? inEnglish(plain) : inFigures(plain);
}

/** Whatever language stands around it, "1250 euro 50" is understood. */
function inFigures(text: string): string {
  const money = (sign = "", [whole = "", part = "", short = "", scale = ""]: string[]) => {
    const [currency] = currencies[sign] ?? [];
    const number = whole.replaceAll(",", "");
    const times = factors[short.toLowerCase()];
    // Rounding removes the traces of binary fractions.
    if (times) return `${Math.round(Number(`${number}.${part || 0}`) * times)} ${currency}`;
    return scale ? `${number}${part && `.${part}`}${scale} ${currency}` : `${number} ${currency}${Number(part) > 0 ? ` ${Number(part)}` : ""}`;
  };
  // Dots between thousands go first, or "2.000 €" would be read as a decimal.
  return text
    .replace(thousandsByDots, (number) => number.replaceAll(".", ""))
    .replace(signFirst, (_, sign: string, ...parts: string[]) => money(sign, parts))
    .replace(signLast, (_, ...parts: string[]) => money(parts[4], parts))
    .replace(isoDate, (_, year: string, month: string, day: string) => `${Number(day)} ${Number(month)} ${year}`)
    .replace(otherDate, "$1 $3 $4")
    .replace(telephone, digitByDigit)
    .replace(hyphenInCode, " ");
}

function inEnglish(text: string): string {
  // Ranges come first: "$5-10" turns into "5 to $10", which then becomes "5 to 10 dollars". Dates
  // must precede telephone numbers, since 05/12/2026 would pass for one, and the hyphens in codes,
  // since 2026-05-12 would lose its own.
  return text
    .replace(amountToAmount, "$2 to $1")
    .replace(signFirst, (_, sign: string, ...parts: string[]) => moneyInWords(sign, parts))
    .replace(signLast, (_, ...parts: string[]) => moneyInWords(parts[4], parts))
    .replace(isoDate, (_, year: string, month: string, day: string) =>
      new Date(Number(year), Number(month) - 1, Number(day)).toLocaleDateString("en-US", { dateStyle: "long" }))
    .replace(otherDate, "$1 $3 $4")
    .replace(timeOfDay, (_, hour: string, minutes: string) =>
      `${Number(hour) % 12 || 12}${minutes === "00" ? "" : `:${minutes}`} ${Number(hour) < 12 ? "AM" : "PM"}`)
    .replace(telephone, digitByDigit)
    .replace(hyphenInCode, " ")
    .replace(/\b24\/7\b/g, "24 7")
    .replace(/\bno\. ?(?=\d)/gi, "number ")
    .replace(/(?<=\d)\s?–\s?(?=\d)/g, " to ");
}

function moneyInWords(sign = "", [whole = "", part = "", short = "", scale = scales[short.toLowerCase()] ?? ""]: string[]): string {
  const [one, many, partName] = currencies[sign] ?? [];
  // Fractions that aren't cents are read as decimals: "$1.2M" gives "1.2 million dollars".
  if (scale || (part && part.length !== 2)) return `${whole}${part && `.${part}`}${scale} ${many}`;
  const parts = Number(part) > 0 ? `${Number(part)} ${partName}` : "";
  // "$0.99" is "99 cents", without "0 dollars and".
  if (whole === "0" && parts) return parts;
  return `${whole} ${whole === "1" ? one : many}${parts && ` and ${parts}`}`;
}

/**
 * Groups stay apart by commas: "+49 170" becomes "plus 4 9, 1 7 0".
 */
function digitByDigit(telephoneNumber: string): string {
  const groups = telephoneNumber.match(/\d+/g) ?? [];
  return `${telephoneNumber.startsWith("+") ? "plus " : ""}${groups.map((group) => [...group].join(" ")).join(", ")}`;
}
