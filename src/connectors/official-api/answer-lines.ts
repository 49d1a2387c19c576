import { localMinute } from "#common/text/local-day.ts";
import { recordsByLine } from "#common/text/records-by-line.ts";

/** Many services list every field that an entry could have. */
function withoutGaps(name: string, value: unknown): unknown {
  if (value === null || value === "" || (Array.isArray(value) && value.length === 0)) return undefined;
  return typeof value === "number" && !/id$/i.test(name) ? withTime(value) : value;
}

/** Up to 2033; where telephone numbers begin. */
const lastSecond = 2_000_000_000;

/** Services count the seconds since 1970, or their thousandths. Models get the day wrong that this makes. */
function withTime(value: number): number | string {
  const seconds = value >= lastSecond ? value / 1000 : value;
  return seconds >= lastSecond / 2 && seconds < lastSecond ? `${value} (${localMinute(seconds * 1000)})` : value;
}

/** What a service has answered, a record on each line; "" for nothing. */
export function answerLines(data: unknown): string {
  const told = JSON.stringify(data, withoutGaps) as string | undefined;
  return told ? recordsByLine(JSON.parse(told)) : "";
}
