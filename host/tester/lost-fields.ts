import type { PageNews, SeenPage, UsedPart, WrittenField } from "./trial-page.ts";

const longestNumber = 7;

/**
 * The fields of a form whose texts are neither sent, nor kept, nor shown afterwards, while others of the same form are sent or kept. What
 * sends or keeps none of them may have no use for them.
 */
export function findLostFields({ written }: Pick<UsedPart, "written">, { sent }: Pick<PageNews, "sent">, after: Pick<SeenPage, "kept" | "text" | "path">): string[] {
  if (sent.includes(null)) return [];
  const gone = plain([...sent, after.kept, after.path].join(" "));
  const shown = plain(after.text);
  const isGone = (field: WrittenField) => gone.includes(markOf(field));
  if (!written.some((field) => !field.isNumber && isGone(field))) return [];
  return written.filter((field) => !isGone(field) && !shown.includes(markOf(field))).map(({ name }) => name);
}

/** Numbers are often written anew, with or without their country. */
function markOf({ value, isNumber }: WrittenField): string {
  return isNumber ? plain(value).slice(-longestNumber) : plain(value);
}

/** Alike in an address, in JSON and on the page. */
function plain(text: string): string {
  return text.toLowerCase().replace(/%[\da-f]{2}|\\u[\da-f]{4}|[^\p{L}\d]/gu, "");
}
