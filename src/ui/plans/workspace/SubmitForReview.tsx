/*
 * Joins two buttons into one control: the first sends the revision on screen to the chosen
 * reviewer, the second opens a popover to change the reviewer or to ask several. The choice is not
 * passed between them but goes through the settings, which the tooltip follows and submit reads
 * when it is clicked. Whether a review is running comes from reviewsState, so the busy mark also
 * holds for reviews begun elsewhere.
 */
import { ChevronDown, ScanSearch } from "lucide-react";
import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { requestPlanAudit } from "#plans/reviews/plan-audit.ts";
import { reviewsState } from "#plans/reviews/records/review-state.ts";
import { chosenReviewer } from "#plans/reviews/reviewer/chosen-reviewer.ts";
import { currentSettings, loadSettings } from "#settings/settings-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Popover } from "../../kit/overlays/Popover.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { useSurroundingOverlay } from "../../kit/overlays/overlay-layer.ts";
import { Tooltip } from "../../kit/overlays/Tooltip.tsx";
import { ReviewPlanButton } from "../council/ReviewPlanButton.tsx";
import { describeReviewer } from "../reviews/reviewer/reviewer-options.ts";
import { ReviewerChoice } from "../reviews/reviewer/ReviewerChoice.tsx";
import { useShownRevision } from "./screen-state/use-shown-revision.ts";

/** Has one reviewer judge the version on screen. Its second part chooses who that is, or has several judge the newest. */
export function SubmitForReview({ plan }: { plan: PlanArtifact }) {
  const { planId, companyEntityId } = plan;
  const settings = useServiceState(currentSettings);
  // This can be an older version than the newest, and the request names it so that the reviewer
  // judges what is being read.
  const version = useShownRevision(plan)?.version;
  // Goes by the plan alone: a running review of another version keeps the button busy, too.
  const isUnderReview = useServiceState(reviewsState, ({ reviews }) =>
    reviews.some((review) => review.planId === planId && review.status === "streaming"));
  // There may be no overlay around this control, and then close is undefined, hence the optional
  // call below.
  const { close: uncoverChat } = useSurroundingOverlay();

  // Takes the reviewer from loadSettings at the click and not from the rendered settings. An error
  // is shown as a toast only without a reviewId, that is, when no review came about that could
  // show it.
  async function submit() {
    const { error, reviewId } = await requestPlanAudit({
      planId,
      companyEntityId,
      version,
      reviewerSource: chosenReviewer(loadSettings()).source,
    });
    // A review that has begun tells by itself why it failed.
    if (error && !reviewId) showToast(error, { tone: "failed" });
  }

  // The flattened corners and the overlap of one pixel make the two buttons look like a single one
  // with one border between them.
  return (
    <span className="inline-flex">
      <Tooltip text={describeReviewer(settings)}>
        <Button icon={ScanSearch} isBusy={isUnderReview} className="rounded-r-none" onClick={submit}>
          Submit for Review
        </Button>
      </Tooltip>
      <Popover
        label="Reviewer"
        align="end"
        trigger={<IconButton icon={ChevronDown} label="Choose the reviewer" kind="secondary" className="-ml-px rounded-l-none" />}
      >
        {(close) => (
          <>
            <ReviewerChoice />
            <div className="mt-3 flex items-center gap-2 border-t border-line pt-3">
              <p className="flex-1 text-soft">Or ask several at once.</p>
              <ReviewPlanButton
                plan={plan}
                isCompact
                onStart={() => {
                  // First the popover closes, then the overlay around it, so that neither covers
                  // the chat in which the start is to be seen.
                  close();
                  uncoverChat?.();
                }}
              />
            </div>
          </>
        )}
      </Popover>
    </span>
  );
}
