const languages = ["en", "de", "fr", "es", "it", "pt", "nl", "sv", "da", "nb", "fi", "pl", "cs", "hu", "ro", "tr", "ru", "uk", "el", "ja", "zh", "ko"];
const dayMs = 86_400_000;
/** A Sunday. */
const anySunday = Date.UTC(2023, 0, 1);

/** By word, the days of the week, as Sunday is 0. */
const weekdays = new Map(languages.flatMap((language) => {
  const format = new Intl.DateTimeFormat(language, { weekday: "long", timeZone: "UTC" });
  return Array.from({ length: 7 }, (_, day) => [format.format(anySunday + day * dayMs).toLowerCase(), day] as const);
}));
/** The same for "yesterday" and "tomorrow": by how many days they are off. */
const nearDays = new Map(languages.flatMap((language) => {
  const format = new Intl.RelativeTimeFormat(language, { numeric: "auto" });
  return [-2, -1, 0, 1, 2].map((days) => [format.format(days, "day").toLowerCase(), days] as const);
}));
const names = [...weekdays.keys(), ...nearDays.keys()].filter((word) => !/\d/.test(word)).sort((one, other) => other.length - one.length);
const name = new RegExp(`(?<!\\p{L}|after )(?:${names.join("|")})(?!\\p{Ll})`, "giu");
const isoDate = /(?<!\d)\d{4}-\d\d-\d\d(?!\d)/g;

/** The days of the week that a text speaks of in any language, also as "tomorrow" or by a date as fields hold it. */
export function daysNamedIn(text: string): Set<number> {
  const dates = (text.match(isoDate) ?? []).map((date) => new Date(date).getUTCDay());
  const named = (text.match(name) ?? []).map((word) => weekdays.get(word.toLowerCase()) ?? (new Date().getDay() + 7 + (nearDays.get(word.toLowerCase()) ?? 0)) % 7);
  return new Set([...dates, ...named]);
}
