/*
 * Lists the reviews as rows that can be selected or deleted, and keeps the selected row in view. A
 * click only tells the review store which one is in focus; the selection comes back from the
 * parent as selectedId. Each row sums up its review with a status dot, gate, price, subject, model
 * and a badge for whether its findings have reached the plan.
 */
import { LifeBuoy, Trash2 } from "lucide-react";
import { useEffect, useRef } from "react";
import { getReviewApplicationState } from "#plans/reviews/records/review-application.ts";
import { deleteReview, focusArchitectReview } from "#plans/reviews/records/review-reading.ts";
import { describeReviewGate } from "#plans/reviews/review-labels.ts";
import type { ArchitectReviewRecord } from "#plans/reviews/review-types.ts";
import { classes } from "../../kit/classes.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import { verdictStyle } from "../review-look.ts";
import { useReviewedPlan } from "./use-reviewed-plan.ts";

interface ReviewListProps {
  reviews: readonly ArchitectReviewRecord[];
  /**
   * A row is marked only if this is the id of one of the reviews; the dock takes it from the same
   * list.
   */
  selectedId: string;
}

/** Beside the selected review where there is room, else above it. */
export function ReviewList({ reviews, selectedId }: ReviewListProps) {
  const list = useRef<HTMLUListElement>(null);
  useEffect(() => {
    // Finds the row by its data-shown attribute, which the other rows lack because theirs is
    // undefined. With "nearest", a row that is already in full view doesn't move.
    list.current?.querySelector("[data-shown]")?.scrollIntoView({ block: "nearest" });
  }, [selectedId]);
  return (
    <ul
      ref={list}
      aria-label="Reviews"
      className="flex max-h-40 shrink-0 flex-col gap-1 overflow-y-auto border-b border-line py-2 pr-scroll-2 pl-2 @min-[44rem]:max-h-none @min-[44rem]:w-60 @min-[44rem]:border-r @min-[44rem]:border-b-0"
    >
      {reviews.map((review) => <ReviewRow key={review.reviewId} review={review} isSelected={review.reviewId === selectedId} />)}
    </ul>
  );
}

/**
 * The select button stretches an invisible layer over the whole row, so a click anywhere selects.
 * It is positioned against the list item, which therefore has to stay "relative", and the delete
 * button needs its z-index to lie above that layer.
 */
function ReviewRow({ review, isSelected }: { review: ArchitectReviewRecord; isSelected: boolean }) {
  const { reviewId, userQuestion, status, verdict, gate, source, costUsd, model } = review;
  // The reviewed plan goes before the question. If there is neither, the line is left out.
  const subject = useReviewedPlan(review) ?? userQuestion;
  const { tone, label } = verdictStyle(review);
  // Either field is enough: a review with status "completed" and verdict "error" has failed too.
  // Such a row is titled "Error" instead of by its gate, and gets no badge.
  const hasFailed = status === "error" || verdict === "error";

  async function remove() {
    // The deletion is awaited while the arguments are built, so the toast appears only after it is
    // done, with the result as its undo.
    showToast("The review is deleted.", { undo: await deleteReview(reviewId) });
  }

  return (
    <li
      data-shown={isSelected || undefined}
      data-tone={hasFailed ? "failed" : undefined}
      className={classes(
        "group/review relative flex shrink-0 items-start gap-2 rounded-control border py-1.5 pr-1 pl-2.5 transition-colors",
        !isSelected && "border-transparent hover:bg-raised",
        isSelected && (hasFailed ? "border-tone/40 bg-tone/8" : "border-line-strong bg-hover"),
      )}
    >
      <span className={classes("flex h-5 items-center", status === "streaming" && "animate-breathe")}>
        <StatusDot tone={tone} label={label} />
      </span>
      <div className="min-w-0 flex-1">
        <button
          type="button"
          aria-current={isSelected || undefined}
          onClick={() => focusArchitectReview(reviewId)}
          className="flex w-full items-center gap-1 text-left outline-none after:absolute after:inset-0 after:rounded-control focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-accent"
        >
          {gate === "stuck_dom_rescue" && <LifeBuoy aria-hidden className="size-3.5 shrink-0 text-soft" />}
          <span className="min-w-0 flex-1 truncate font-medium">{hasFailed ? "Error" : describeReviewGate(gate)}</span>
          <span className="text-label text-soft tabular-nums">{priceOf(source, costUsd)}</span>
        </button>
        {subject && <p className="truncate text-label" title={subject}>{subject}</p>}
        <p className="flex gap-2 text-label text-soft">
          <span className="min-w-0 flex-1 truncate">{model}</span>
          {!hasFailed && status !== "streaming" && <span>{appliedBadge(review)}</span>}
        </p>
      </div>
      {status !== "streaming" && (
        <IconButton
          icon={Trash2}
          size="small"
          label="Delete this review card (does not delete code or plans)"
          className="relative z-1 pointer-fine:not-group-hover/review:not-group-focus-within/review:not-group-has-aria-[current]/review:hidden"
          onClick={remove}
        />
      )}
    </li>
  );
}

/** What the seats of a council cost together, nobody has counted. */
function priceOf(source: string, costUsd: number): string {
  // A blank keeps the column from stating a price for a council. A "web_ai" review reads "$0"
  // whatever its record says, and others get three decimals: 0.0123 becomes "$0.012".
  if (source === "council") return "";
  return source === "web_ai" ? "$0" : `$${costUsd.toFixed(3)}`;
}

function appliedBadge(review: ArchitectReviewRecord): string {
  const state = getReviewApplicationState(review);
  if (state === "applied_live") return "✓ LIVE";
  // Answers and browser help aren't meant for a plan, so "unapplied" would say nothing about them
  // and the badge stays blank.
  if (state === "unapplied") return review.gate === "question" || review.gate === "stuck_dom_rescue" ? "" : "○ UNAPPLIED";
  // Reached for the remaining states, where the findings are in the plan but not live. Version 3
  // gives "◐ v3"; without a version it says so in words.
  return review.appliedPlanVersion ? `◐ v${review.appliedPlanVersion}` : "◐ IN PLAN";
}
