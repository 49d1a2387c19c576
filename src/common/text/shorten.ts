import { charactersBetween, firstCharacters } from "./first-characters.ts";

/** The text's start with a sign that there is more. What is short enough stays as it is. */
export function shorten(text: string, length: number, ending = "…"): string {
  return text.length > length ? firstCharacters(text, length - ending.length).trimEnd() + ending : text;
}

/** A piece of the text, with a sign at each end behind which there is more. */
export function excerpt(text: string, start: number, end: number, sign = "…"): string {
  return `${start > 0 ? sign : ""}${charactersBetween(text, Math.max(0, start), end)}${end < text.length ? sign : ""}`;
}
