import { recordsByLine } from "#common/text/records-by-line.ts";

/** Many services list every field that an entry could have. */
function withoutGaps(_name: string, value: unknown): unknown {
  return value === null || value === "" || (Array.isArray(value) && value.length === 0) ? undefined : value;
}

/** What a service has answered, a record on each line; "" for nothing. */
export function answerLines(data: unknown): string {
  const told = JSON.stringify(data, withoutGaps) as string | undefined;
  return told ? recordsByLine(JSON.parse(told)) : "";
}
