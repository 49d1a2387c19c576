/*
 * Sums up a service's answer in one line, from the first list at its top level.
 */
import { shorten } from "#common/text/shorten.ts";

/**
 * In order of preference: the first one that is filled names the entry, so an id serves last.
 */
const naming = ["name", "display_name", "full_name", "title", "business_name", "firstname", "email", "number", "id"];
const mostNames = 3;
const longestName = 60;

/** The first things that a service's answer lists, by their names; "" for an answer without a list. */
export function describeAnswer(answer: unknown): string {
  const lists: [string, unknown][] = Array.isArray(answer) ? [["entries", answer]] : Object.entries(recordIn(answer));
  const [kind, list] = lists.find((entry): entry is [string, unknown[]] => Array.isArray(entry[1])) ?? [];
  if (!kind || !list) return "";
  const names = list.slice(0, mostNames).flatMap((entry) => {
    // Some services nest the fields under `properties`; the entry's own win.
    const record = { ...recordIn(recordIn(entry)["properties"]), ...recordIn(entry) };
    const named = naming.map((name) => record[name]).find((value) => (typeof value === "string" && value !== "") || typeof value === "number");
    return named === undefined ? [] : [shorten(String(named), longestName)];
  });
  // Counts unnamed entries too: of five, with two of the first three named, it says "3 more".
  const more = list.length - names.length;
  return `${kind.replaceAll("_", " ")}: ${[names.join(", "), more > 0 && `${more} more`].filter(Boolean).join(" and ") || "none so far"}`;
}

function recordIn(value: unknown): Record<string, unknown> {
  return typeof value === "object" && value !== null ? { ...value } : {};
}
