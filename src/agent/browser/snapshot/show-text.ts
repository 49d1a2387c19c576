import { diffArrays } from "diff";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { newsStart, unchangedText } from "./reading-marks.ts";
import type { ShownText } from "./visible-text.ts";
import { wrapPageText } from "./wrap-page-text.ts";

/** An amount, a date or a state says nothing without the line above it. */
const longestDetail = 25;
const mostChanges = 400;
const longestSignature = 900;

/** The page's text, or one line when the model has read it already. What has changed in such a page since stands in `news`. */
export function showVisibleText(memory: ShownText, url: string, text: string): { shown: string; news: string } {
  const address = normalizeUrlForComparison(url);
  const isKnown = memory.lastVisibleTextSignature !== "" && text.trim() !== "" && address !== "" && address === normalizeUrlForComparison(memory.lastReadPageUrl);
  const changes = isKnown ? changesBetween(memory.lastShownText.split("\n"), text.split("\n")) : null;
  const lastVisibleTextSignature = text.replace(/\s+/g, " ").trim().slice(0, longestSignature);
  Object.assign(memory, { lastReadPageUrl: url, lastShownText: text, lastVisibleTextSignature } satisfies ShownText);
  // Much that has changed is easier to read in its place.
  if (changes === null || changes.length > text.length / 2) return { shown: wrapPageText(text || "(Empty page text)", url), news: "" };
  return { shown: unchangedText, news: changes && `${newsStart}\n${wrapPageText(changes, url)}` };
}

/** The first column of a table may come and go with the buttons in it. */
function withoutEdge(line: string): string {
  return line.replace(/^\| /, "");
}

/** The lines that have come and those that are gone; "" for none. Null where only the whole text tells, as when a list was sorted. */
function changesBetween(before: readonly string[], now: readonly string[]): string | null {
  const parts = diffArrays([...before], [...now], { maxEditLength: mostChanges, comparator: (one, other) => withoutEdge(one) === withoutEdge(other) });
  if (!parts) return null;
  const [come, gone]: [string[], string[]] = [[], []];
  let above = "";
  for (const [index, { value, added, removed }] of parts.entries()) {
    const [first = ""] = value;
    const isReplaced = (removed && parts[index + 1]?.added) || (added && parts[index - 1]?.removed);
    const isDetail = first.length <= longestDetail && (isReplaced || !/\p{L}/u.test(first));
    if (added || removed) (added ? come : gone).push(...(isDetail && above ? [above] : []), ...value);
    else above = value.at(-1) ?? "";
  }
  const moved = new Set(parts.flatMap(({ value, added }) => (added ? value : [])));
  const isSorted = gone.length > 0 && parts.every(({ value, removed }) => !removed || value.every((line) => moved.has(line)));
  return isSorted ? null : [...come, ...(gone.length > 0 ? ["(No longer there:)", ...gone] : [])].join("\n");
}
