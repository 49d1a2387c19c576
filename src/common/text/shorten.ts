import { firstCharacters } from "./first-characters.ts";

/** The text's start with a sign that there is more. What is short enough stays as it is. */
export function shorten(text: string, length: number, ending = "…"): string {
  return text.length > length ? firstCharacters(text, length - ending.length).trimEnd() + ending : text;
}
