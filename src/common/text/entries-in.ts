import { isRecord } from "../is-record.ts";
import { parseJson } from "./parse-json.ts";

const listMark = /^\s*(?:[-*•]|(\d{1,3})[.)])\s+/;

/** The entries of a list, which models also write as a text with an entry a line, or, where there is only one, without a list around it. */
export function entriesIn(given: unknown): unknown[] {
  if (Array.isArray(given)) return given;
  if (typeof given !== "string") return given === undefined || given === null ? [] : [given];
  const parsed = parseJson(given);
  if (isRecord(parsed)) return [parsed];
  return Array.isArray(parsed) ? parsed : itemsIn(given);
}

/** The items of a list that somebody has typed, one a line and with whatever marks. */
export function itemsIn(text: string): string[] {
  let count = 0;
  const withoutMark = (line: string) => line.replace(listMark, (mark, number?: string) => {
    // "24. December: closed" counts nothing.
    if (number && Number(number) !== 1 && Number(number) !== count + 1) return mark;
    count = Number(number ?? count);
    return "";
  });
  return text.split("\n").map((line) => withoutMark(line).trim()).filter(Boolean);
}
