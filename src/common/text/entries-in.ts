import { parseJson } from "./parse-json.ts";

const listMark = /^\s*(?:[-*•]|\d{1,3}[.)])\s+/;

/** The entries of a list, which models also write as a text with an entry a line, or, where there is only one, without a list around it. */
export function entriesIn(given: unknown): unknown[] {
  if (Array.isArray(given)) return given;
  if (typeof given !== "string") return given === undefined || given === null ? [] : [given];
  const parsed = parseJson(given);
  return Array.isArray(parsed) ? parsed : given.split("\n").map((line) => line.replace(listMark, "").trim()).filter(Boolean);
}
