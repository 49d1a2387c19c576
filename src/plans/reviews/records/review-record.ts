/*
 * Cuts a review record down to what lists and chats need. Secrets are removed first, then `fit`
 * trims the texts to a `Room`, and `lessRoom` narrows that until the JSON is short enough or one
 * bullet is left. The record passed in stays unchanged.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { shorten } from "#common/text/shorten.ts";
import type { ArchitectReviewRecord } from "../review-types.ts";

interface Room {
  bullets: number;
  bulletLength: number;
  questionLength: number;
}

const mostRoom: Room = { bullets: 3, bulletLength: 130, questionLength: 140 };
/** In characters, as JSON. */
const longestReviewRecord = 1400;
const errorLength = 140;

/** Lists and chats keep a review as short as this, and without secrets; its whole texts stand elsewhere. */
export function compactReviewRecord(whole: ArchitectReviewRecord): ArchitectReviewRecord {
  // Has to come before the cutting, since half a key is harder to recognise than a whole one.
  const review = withoutSecrets(whole);
  let room = mostRoom;
  let compact = fit(review, room);
  // The limit is a goal: with one bullet left the loop ends, even if the record is still longer.
  while (room.bullets > 1 && JSON.stringify(compact).length > longestReviewRecord) {
    room = lessRoom(room);
    // Cut from the full review each time, not from the last attempt, so no text is shortened
    // twice.
    compact = fit(review, room);
  }
  return compact;
}

/** The owner may ask about a key, and providers repeat the one that they refuse. */
function withoutSecrets(review: ArchitectReviewRecord): ArchitectReviewRecord {
  const { title, userQuestion, errorText, topBullets } = review;
  const clean = (text: string) => scrubSensitiveText(text).scrubbedText;
  return {
    ...review,
    title: clean(title),
    userQuestion: userQuestion && clean(userQuestion),
    errorText: errorText && clean(errorText),
    topBullets: topBullets.map(clean),
  };
}

/**
 * Bullets get shorter before they get fewer: 130, 105, 80, then 55 with two bullets, then 55 with
 * one. The question goes 140, 110, 80, 60 and stays there.
 */
function lessRoom({ bullets, bulletLength, questionLength }: Room): Room {
  const shorter = Math.max(55, bulletLength - 25);
  return { bullets: shorter <= 60 ? bullets - 1 : bullets, bulletLength: shorter, questionLength: Math.max(60, questionLength - 30) };
}

/**
 * An error text survives only with status "error", and the cost is 0 while streaming, else rounded
 * to six decimals: 0.01234567 becomes 0.012346.
 */
function fit(review: ArchitectReviewRecord, { bullets, bulletLength, questionLength }: Room): ArchitectReviewRecord {
  const { userQuestion, errorText, status, costUsd, durationMs } = review;
  return {
    ...review,
    provider: firstCharacters(review.provider, 24),
    model: firstCharacters(review.model, 40),
    title: firstCharacters(review.title, 72),
    userQuestion: userQuestion && shorten(userQuestion, questionLength),
    errorText: status === "error" && errorText ? shorten(errorText, errorLength) : undefined,
    topBullets: review.topBullets.slice(0, bullets).map((bullet) => shorten(bullet, bulletLength, "...")),
    costUsd: status === "streaming" ? 0 : Number(costUsd.toFixed(6)),
    durationMs: durationMs && Math.round(durationMs),
  };
}
