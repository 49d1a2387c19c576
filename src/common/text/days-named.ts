import { wordsIn } from "./words-in.ts";

/** Those whose months are written with letters. */
const languages = ["en", "de", "fr", "es", "it", "pt", "nl", "da", "sv", "nb", "fi", "pl", "cs", "ro", "hu", "tr", "el", "ru", "uk"];
const shortestMonth = 3;

let months: ReadonlyMap<string, number> | undefined;

/** As they stand beside a day: "8 stycznia". */
function monthsByName(): ReadonlyMap<string, number> {
  months ??= new Map(languages.flatMap((language) => (["long", "short"] as const).flatMap((month) => {
    const format = new Intl.DateTimeFormat(language, { day: "numeric", month, timeZone: "UTC" });
    return Array.from({ length: 12 }, (_, index): [string, number] => {
      const name = format.formatToParts(Date.UTC(2027, index, 8)).find(({ type }) => type === "month")?.value ?? "";
      return [wordsIn(name)[0] ?? "", index + 1];
    });
  })).filter(([name]) => name.length >= shortestMonth && !/\d/.test(name)));
  return months;
}

/** Whether a text is nothing but a day that others name in words of their own: "2027-01-08" is in "by 8 January". Of "01/12/2027", nobody knows the order. */
export function isDayNamedIn(text: string, others: string): boolean {
  const [, year, month, day] = /^\s*(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})\s*$/.exec(text) ?? [];
  const [, first, second, last] = /^\s*(\d{1,2})[-/.](\d{1,2})[-/.](\d{4})\s*$/.exec(text) ?? [];
  const wanted = year ? [[day, month]] : [[first, second], [second, first]];
  const at = Number(year ?? last);
  if (!at) return false;
  const words = wordsIn(others);
  const years = words.filter((word) => /^(?:19|20)\d\d$/.test(word)).map(Number);
  const isYear = years.length > 0 ? years.includes(at) : Math.abs(at - new Date().getFullYear()) <= 1;
  return isYear && wanted.some(([dayOfMonth, ofYear]) => words.some((word, index) => {
    const isDay = Number(/^(\d{1,2})(?:st|nd|rd|th)?$/.exec(word)?.[1]) === Number(dayOfMonth);
    // "8 de enero", "the 8th of January".
    return isDay && [-1, 1, 2].some((step) => monthsByName().get(words[index + step] ?? "") === Number(ofYear));
  }));
}
