/*
 * Shows a review on a card whose body follows its status: the newest words while it streams, its
 * main points once completed. An error text appears whenever there is one, whatever the status.
 */
import { openReviewOfCard } from "#plans/reviews/records/review-reading.ts";
import { reviewsState } from "#plans/reviews/records/review-state.ts";
import { describeReviewGate } from "#plans/reviews/review-labels.ts";
import type { ArchitectReviewRecord } from "#plans/reviews/review-types.ts";
import { explainReplyError } from "../../chat/message/explain-reply-error.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { describeReviewRun, verdictStyle } from "../review-look.ts";
import { CardBullets } from "./CardBullets.tsx";

/** What a second model thinks of the work in this chat. A click opens its whole critique. */
export function ReviewChatCard({ review }: { review: ArchitectReviewRecord }) {
  const { reviewId, title, gate, topBullets, errorText } = review;
  const { label, tone, icon } = verdictStyle(review);
  return (
    <Card tone={tone} title={title || describeReviewGate(gate)} aside={<Pill tone={tone} icon={icon}>{label}</Pill>} onOpen={() => openReviewOfCard(review)}>
      {review.status === "streaming" && <NewestWords reviewId={reviewId} />}
      {errorText && <p className="line-clamp-3 wrap-anywhere">{explainReplyError(errorText).sentence}</p>}
      {review.status === "completed" && <CardBullets texts={topBullets} />}
      <p className="mt-2 text-label tabular-nums">{describeReviewRun(review)}</p>
    </Card>
  );
}

/**
 * A component of its own, so just this line subscribes to the streamed text, and just while the
 * review streams.
 */
function NewestWords({ reviewId }: { reviewId: string }) {
  // Strips Markdown signs and list marks, then takes the last line. “## Risks”, then “- **Data**
  // loss” and a line break, gives “Data loss”. Without trimEnd, that final break would leave an
  // empty last line.
  const line = useServiceState(reviewsState, ({ streamingTextById }) =>
    streamingTextById[reviewId]?.replace(/[#*_`>]|^\s*[-+]\s*/gm, "").trimEnd().split("\n").at(-1));
  // Stands in until the first words have come, or when the newest line had nothing but signs.
  return <p className="truncate">{line || "Reading…"}</p>;
}
