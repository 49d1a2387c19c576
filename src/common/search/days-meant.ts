import { phraseSource } from "../text/phrase-pattern.ts";
import { withIsoDays } from "../text/with-iso-days.ts";

export interface Span {
  from: number;
  /** The first moment behind it. */
  to: number;
}

/** The languages in which owners are understood to speak of earlier, with what they put before a weekday. */
const languages = { en: "last", de: "letzten" };
const mostAgo = { day: 30, week: 8, month: 11 };
type Unit = keyof typeof mostAgo;

/** "yesterday", "3 days ago", "last week", "letzten Monat". */
const timesAgo = Object.keys(languages).flatMap((language) => {
  const format = new Intl.RelativeTimeFormat(language, { numeric: "auto" });
  return (Object.keys(mostAgo) as Unit[]).flatMap((unit) =>
    Array.from({ length: mostAgo[unit] + 1 }, (_, ago) => ({ phrase: wholePhrase(format.format(-ago, unit)), unit, ago })));
});
const writtenDay = /(?<![\w-])\d{4}-\d\d-\d\d(?![\d-])/g;

/** The days up to now that a text speaks of, by the owner's calendar, and the text without them. */
export function daysMeantIn(text: string, now = new Date()): { spans: Span[]; rest: string } {
  const spans: Span[] = [];
  let rest = withIsoDays(text);
  const take = (phrase: RegExp, spanOf: (found: string) => Span) => {
    rest = rest.replace(phrase, (found) => {
      const span = spanOf(found);
      // Nothing was said yet on the day of an appointment, nor on the 45th of a month.
      if (!(span.from <= now.getTime())) return found;
      spans.push(span);
      return " ";
    });
  };
  take(writtenDay, (day) => daysFrom(new Date(`${day}T00:00`), 0, 1));
  for (const { phrase, unit, ago } of timesAgo) {
    take(phrase, () => {
      if (unit === "day") return daysFrom(now, -ago, 1);
      if (unit === "week") return daysFrom(now, -((now.getDay() + 6) % 7) - 7 * ago, 7);
      const first = new Date(now.getFullYear(), now.getMonth() - ago, 1);
      return daysFrom(first, 0, new Date(first.getFullYear(), first.getMonth() + 1, 0).getDate());
    });
  }
  for (const [language, last] of Object.entries(languages)) {
    for (let ago = 1; ago <= 7; ago++) {
      const span = daysFrom(now, -ago, 1);
      take(wholePhrase(`${last} ${new Date(span.from).toLocaleDateString(language, { weekday: "long" })}`), () => span);
    }
  }
  return { spans, rest: spans.length > 0 ? rest : text };
}

function wholePhrase(phrase: string): RegExp {
  return new RegExp(phraseSource(phrase), "gi");
}

function daysFrom(day: Date, first: number, count: number): Span {
  const at = (days: number) => new Date(day.getFullYear(), day.getMonth(), day.getDate() + days).getTime();
  return { from: at(first), to: at(first + count) };
}
