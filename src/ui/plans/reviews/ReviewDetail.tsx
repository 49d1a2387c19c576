import { useEffect, useState } from "react";
import { stripThinkBlocks } from "#common/text/tagged-blocks.ts";
import { getArchitectReviewFullText } from "#plans/reviews/records/review-reading.ts";
import { reviewsState } from "#plans/reviews/records/review-state.ts";
import type { ArchitectReviewRecord } from "#plans/reviews/review-types.ts";
import { rescueInWords } from "#plans/reviews/rescue-in-words.ts";
import { runningReviewWork, stopReviewWork } from "#plans/reviews/running-work.ts";
import { dockState } from "../../docks/right-dock/dock-state.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Fold } from "../../kit/layout/Fold.tsx";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { describeReviewRun, verdictStyle } from "../review-look.ts";
import { ReviewerText } from "../text/ReviewerText.tsx";
import { ReviewActions } from "./ReviewActions.tsx";
import { ReviewFailure } from "./ReviewFailure.tsx";
import { useReviewedPlan } from "./use-reviewed-plan.ts";

/** All that a reviewer wrote, and what can be made of it. */
export function ReviewDetail({ review }: { review: ArchitectReviewRecord }) {
  const { reviewId, gate, status, savedFilePath } = review;
  const { label, tone, icon } = verdictStyle(review);
  const plan = useReviewedPlan(review);
  // An AI chat on the web gets a plan as a question, which says little of it.
  const title = plan && gate === "direct_followup" ? `Plan review — ${plan}` : review.title;
  const isRunningHere = useServiceState(runningReviewWork, (works) => works.some((work) => work.reviewId === reviewId));
  // The tab stays as it is while another one shows: what streams in must not draw it again.
  const isShown = useServiceState(dockState, ({ tab }) => tab === "reviews");
  const { question, thoughts, arriving } = useServiceState(reviewsState, (state) => ({
    // What was asked of a plan's reviewer goes without saying.
    question: review.planId ? undefined : (state.questionById[reviewId] ?? review.userQuestion),
    thoughts: isShown ? state.streamingThoughtById[reviewId] : undefined,
    arriving: isShown ? state.streamingTextById[reviewId] : undefined,
  }));
  const critique = useCritique(review, arriving);

  return (
    <div className="flex min-h-0 min-w-0 flex-1 flex-col">
      <ScrollArea label={title} className="py-3 pr-scroll-3 pl-3">
        <div className="mx-auto flex max-w-[860px] flex-col gap-3">
          <header className="flex flex-col gap-1">
            <div className="flex items-start gap-2">
              <h2 className="min-w-0 flex-1 text-title font-semibold wrap-anywhere">{title}</h2>
              <Pill tone={tone} icon={icon}>{label}</Pill>
            </div>
            <p className="text-label text-soft tabular-nums">{describeReviewRun(review)}</p>
            {question && <p className="line-clamp-4 border-l-2 border-line-strong pl-2 whitespace-pre-wrap wrap-anywhere text-soft" title={question}>{question}</p>}
          </header>
          {thoughts && (
            <Fold label="What the reviewer considered">
              <p className="whitespace-pre-wrap wrap-anywhere text-soft">{thoughts}</p>
            </Fold>
          )}
          {status === "error" && <ReviewFailure review={review} />}
          {(critique || status === "streaming") && <Critique markdown={gate === "stuck_dom_rescue" ? rescueInWords(critique ?? "") : (critique ?? "")} />}
          {savedFilePath && <p className="text-label wrap-anywhere text-soft">{`Saved as ${savedFilePath}`}</p>}
        </div>
      </ScrollArea>
      {status === "streaming" && isRunningHere && (
        <footer className="flex shrink-0 justify-end border-t border-line px-3 py-2">
          <Button onClick={() => stopReviewWork(reviewId)}>Stop the review</Button>
        </footer>
      )}
      {/* Help with a step in a browser is no finding on any plan. */}
      {status === "completed" && critique !== null && gate !== "stuck_dom_rescue" && <ReviewActions review={review} critique={critique} />}
    </div>
  );
}

/** Null until there is any. */
function useCritique({ reviewId, status, savedFilePath }: ArchitectReviewRecord, arriving: string | undefined): string | null {
  const [critique, setCritique] = useState<string | null>(null);
  // It stays until the whole text is read: without it, whoever reads along would lose his place.
  if (arriving !== undefined && arriving !== critique) setCritique(arriving);
  useEffect(() => {
    if (status === "streaming") return;
    let isCurrent = true;
    void getArchitectReviewFullText(reviewId).then((text) => isCurrent && setCritique(text));
    return () => {
      isCurrent = false;
    };
  }, [reviewId, status, savedFilePath]);
  return critique;
}

/** Also while the reviewer still writes. */
function Critique({ markdown }: { markdown: string }) {
  const text = stripThinkBlocks(markdown).trim();
  return text ? <ReviewerText markdown={text} /> : <p className="text-faint">Waiting for critique tokens...</p>;
}
