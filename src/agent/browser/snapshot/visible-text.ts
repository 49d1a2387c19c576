import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import type { SnapshotFields } from "./snapshot-contract.ts";
import { wrapPageText } from "./wrap-page-text.ts";

const signatureLength = 900;
const unchanged = "[VISIBLE PAGE TEXT UNCHANGED ON SAME URL — SEE UPDATED INTERACTIVE [#ID] ELEMENTS & ALERTS ABOVE]";

type Remembered = Pick<SnapshotFields, "lastReadPageUrl" | "lastVisibleTextSignature" | "lastShownText">;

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
