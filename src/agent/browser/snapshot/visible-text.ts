import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import type { SnapshotFields } from "./snapshot-contract.ts";
import { wrapPageText } from "./wrap-page-text.ts";

const signatureLength = 900;
const unchanged = "[VISIBLE PAGE TEXT UNCHANGED ON SAME URL — SEE UPDATED INTERACTIVE [#ID] ELEMENTS & ALERTS ABOVE]";

type Remembered = Pick<SnapshotFields, "lastReadPageUrl" | "lastVisibleTextSignature" | "lastShownText">;

/** Whether the text of the last reading stands in what the model gets to read. */
export function isTextIn(history: readonly string[], { lastShownText }: Pick<Remembered, "lastShownText">): boolean {
  const known = new Set(history.flatMap((text) => text.split("\n")));
  return lastShownText.split("\n").every((line) => known.has(line));
}

/** The last reading with the page's text itself, where it only says that the text is known. */
export function withWholeText(reading: string, { lastReadPageUrl, lastShownText }: Remembered): string {
  const start = reading.lastIndexOf(unchanged);
  if (start === -1) return reading;
  return reading.slice(0, start) + wrapPageText(lastShownText, lastReadPageUrl) + reading.slice(start + unchanged.length);
}

/** The page's text, or one line when the model has read it already. What has come to such a page since stands in `news`. */
export function showVisibleText(memory: Remembered, url: string, text: string): { shown: string; news: string } {
  const address = normalizeUrlForComparison(url);
  const signature = text.replace(/\s+/g, " ").trim().slice(0, signatureLength);
  const isKnown = address !== "" && signature !== "" && address === memory.lastReadPageUrl && signature === memory.lastVisibleTextSignature;
  const known = new Set(memory.lastShownText.split("\n"));
  Object.assign(memory, { lastReadPageUrl: address, lastVisibleTextSignature: signature, lastShownText: text } satisfies Remembered);
  if (!isKnown) return { shown: wrapPageText(text || "(Empty page text)", url), news: "" };
  const lines = text.split("\n").filter((line) => !known.has(line));
  const news = lines.length > 0 ? `--- NEW IN THE PAGE TEXT SINCE THE LAST READING ---\n${wrapPageText(lines.join("\n"), url)}` : "";
  return { shown: unchanged, news };
}
