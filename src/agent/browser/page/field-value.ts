const months = ["january", "february", "march", "april", "may", "june", "july", "august", "september", "october", "november", "december"];

/** The kinds of fields that know one way to write, each with an example. */
export const strictFields: ReadonlyMap<string, string> = new Map(Object.entries({
  date: "2027-01-31", time: "14:30", "datetime-local": "2027-01-31T14:30", month: "2027-01", week: "2027-W05",
  color: "#ff8800", range: "6.5", number: "6.5",
}));

/** The text as such a field holds it. "" for what has several meanings, such as 01/05/2027, or none. */
export function fieldValue(type: string, text: string): string {
  const written = text.replace(/\s+/g, " ").trim();
  if (type === "date") return dateIn(written);
  if (type === "time") return timeIn(written);
  if (type === "datetime-local") return momentIn(written);
  if (type === "month") return monthIn(written);
  if (type === "week") return weekIn(written);
  return type === "color" ? written : numberIn(written);
}

function dateIn(text: string): string {
  const plain = text.replace(/^(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*\.?,? /i, "");
  const [, year = "", month = "", day = ""] = /^(\d{4})[-/.](\d\d?)[-/.](\d\d?)$/.exec(plain) ?? [];
  if (year) return join(year, month, day);
  const [, one = "", mark, other = "", lastYear = ""] = /^(\d\d?)([-/.]) ?(\d\d?)\2 ?(\d{4})$/.exec(plain) ?? [];
  // With dots, the day comes first everywhere. Otherwise only a number above 12 tells.
  if (one && (mark === "." || Number(one) > 12 || Number(one) === Number(other))) return join(lastYear, other, one);
  if (one) return Number(other) > 12 ? join(lastYear, one, other) : "";
  const named = /^(?<day>\d\d?)(?:st|nd|rd|th|\.)?(?: of)? (?<name>[a-z]{3,})\.?,? (?<year>\d{4})$/i.exec(plain)
    ?? /^(?<name>[a-z]{3,})\.? (?<day>\d\d?)(?:st|nd|rd|th)?,? (?<year>\d{4})$/i.exec(plain);
  const { name = "", ...rest } = named?.groups ?? {};
  const index = name ? months.findIndex((some) => some.startsWith(name.toLowerCase())) : -1;
  return index === -1 ? "" : join(rest.year ?? "", String(index + 1), rest.day ?? "");
}

function join(...[year, month, day]: [string, string, string]): string {
  return `${year}-${month.padStart(2, "0")}-${day.padStart(2, "0")}`;
}

function timeIn(text: string): string {
  const [, hour = "", minute, second, half = ""] = /^(\d\d?)(?:[:.h](\d\d))?(?::(\d\d)(?:\.0+)?)? ?([ap]\.?m\.?|uhr|h)?$/i.exec(text) ?? [];
  if (!hour || !(minute || half)) return "";
  const isHalf = /^[ap]/i.test(half);
  if (isHalf && (Number(hour) < 1 || Number(hour) > 12)) return "";
  const hours = isHalf ? (Number(hour) % 12) + (/^p/i.test(half) ? 12 : 0) : Number(hour);
  return [String(hours).padStart(2, "0"), minute ?? "00", ...(second && second !== "00" ? [second] : [])].join(":");
}

function momentIn(text: string): string {
  for (const gap of text.matchAll(/(?<=\d)T(?=\d)|,? (?:at )?/g)) {
    const [date, time] = [dateIn(text.slice(0, gap.index)), timeIn(text.slice(gap.index + gap[0].length))];
    if (date && time) return `${date}T${time}`;
  }
  return "";
}

function monthIn(text: string): string {
  const [, month = "", year = ""] = /^(\d\d?)[/.-](\d{4})$/.exec(text) ?? [];
  return (year ? join(year, month, "1") : dateIn(`${text}-1`) || dateIn(`1 ${text}`)).slice(0, 7);
}

function weekIn(text: string): string {
  const { year, week } = (/^(?<year>\d{4})-?W(?<week>\d\d?)$/i.exec(text) ?? /^(?:week|[ck]?w) ?(?<week>\d\d?)(?:,? |\/)(?<year>\d{4})$/i.exec(text))?.groups ?? {};
  return year && week ? `${year}-W${week.padStart(2, "0")}` : "";
}

/** A browser leaves out the comma of "6,5" without a word. */
function numberIn(text: string): string {
  const plain = text.replace(/ /g, "").replace(/^([-+]?\d+),(\d\d?)$/, "$1.$2");
  return /^[-+]?(?:\d+\.?\d*|\.\d+)$/.test(plain) ? plain : "";
}
