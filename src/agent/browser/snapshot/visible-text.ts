import type { SnapshotFields } from "./snapshot-contract.ts";
import { unchangedText } from "./reading-marks.ts";
import { wrapPageText } from "./wrap-page-text.ts";

export type ShownText = Pick<SnapshotFields, "lastReadPageUrl" | "lastShownText" | "lastVisibleTextSignature">;

/** Whether the text of the last reading stands in what the model gets to read. */
export function isTextIn(history: readonly string[], { lastShownText }: Pick<ShownText, "lastShownText">): boolean {
  const known = new Set(history.flatMap((text) => text.split("\n")));
  return lastShownText.split("\n").every((line) => known.has(line));
}

/** The last reading with the page's text itself, where it only says that the text is known. */
export function withWholeText(reading: string, { lastReadPageUrl, lastShownText }: ShownText): string {
  const start = reading.lastIndexOf(unchangedText);
  if (start === -1) return reading;
  return reading.slice(0, start) + wrapPageText(lastShownText, lastReadPageUrl) + reading.slice(start + unchangedText.length);
}
