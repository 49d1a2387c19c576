/** As the owner's system writes them, in English as well. */
let names: ReadonlySet<string> | undefined;

/** Whether a heading is nothing but a time, such as "January", "Week 1" or "2027-01-01", and not a phase with a date. */
export function isNamedTime(heading: string): boolean {
  names ??= namesOfTimes(["en", new Intl.DateTimeFormat().resolvedOptions().locale]);
  const words = heading.toLowerCase().match(/\p{L}+|\d+/gu) ?? [];
  return words.some((word) => names?.has(word) || /^20\d\d$/.test(word)) && words.every((word) => names?.has(word) || /^\d+$/.test(word));
}

/** Those of the months, and of the week itself. */
function namesOfTimes(languages: readonly string[]): Set<string> {
  const months = Array.from({ length: 12 }, (_, month) => new Date(2027, month));
  const written = languages.flatMap((language) => [
    // Some languages write a month otherwise beside a day.
    ...[{ month: "long" }, { month: "long", day: "numeric" }, { month: "short" }].flatMap((form) => (
      months.map((date) => date.toLocaleDateString(language, form as Intl.DateTimeFormatOptions))
    )),
    new Intl.DisplayNames(language, { type: "dateTimeField" }).of("weekOfYear") ?? "",
  ]);
  return new Set(written.join(" ").toLowerCase().match(/\p{L}+/gu));
}
