import type { DBSchema } from "idb";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { setNewest } from "#common/keep-newest.ts";
import { indexedStore } from "#platform/storage/indexed-store.ts";

/** All that is too long for a review's record. Other scripts of the page can read it: it is kept without secrets. */
interface ReviewTexts {
  reviewId: string;
  question: string;
  /** The critique; of a failed review what had arrived. */
  text: string;
  thoughts: string;
}

interface TextSchema extends DBSchema {
  texts: { key: string; value: ReviewTexts };
}

const store = indexedStore<TextSchema>({
  name: "daravor_review_texts",
  version: 1,
  upgrade: (database) => void database.createObjectStore("texts", { keyPath: "reviewId" }),
});

const mostKeptTexts = 40;
/** The last ones. They answer when the database doesn't, or had no room for them. */
const newest = new Map<string, ReviewTexts>();

export function keepReviewTexts({ reviewId, question, text, thoughts }: ReviewTexts): void {
  const clean = (said: string) => scrubSensitiveText(said).scrubbedText;
  const texts = { reviewId, question: clean(question), text: clean(text), thoughts: clean(thoughts) };
  setNewest(newest, texts.reviewId, texts, mostKeptTexts);
  void store.run((database) => database.put("texts", texts));
}

export async function readReviewTexts(reviewId: string): Promise<ReviewTexts | undefined> {
  const read = await store.run((database) => database.get("texts", reviewId));
  return (read.ok && read.value) || newest.get(reviewId);
}

/** The critique, if it came since the last start. */
export function newestReviewText(reviewId: string): string {
  return newest.get(reviewId)?.text ?? "";
}

export function forgetReviewTexts(reviewIds: readonly string[]): void {
  for (const reviewId of reviewIds) {
    newest.delete(reviewId);
    void store.run((database) => database.delete("texts", reviewId));
  }
}
