/*
 * Offers three ways to act on a critique: pausing the agent to edit the plan by hand, writing the
 * findings into the plan, or sending them to the chat. The last two first go through readKept,
 * which drops what the owner has rejected and stops them when nothing remains. Pausing takes the
 * review as it is.
 */
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { withoutRejected } from "#plans/council/papers/keep-as-review.ts";
import { applyCritiqueToBlueprint } from "#plans/reviews/plan-critique.ts";
import { pauseAgentToEditPlan } from "#plans/reviews/records/review-application.ts";
import { formatReviewerLabel } from "#plans/reviews/review-labels.ts";
import type { ArchitectReviewRecord } from "#plans/reviews/review-types.ts";
import { companyOnScreen } from "#plans/store/plan-company.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useMomentarySign } from "../../kit/hooks/use-momentary-sign.ts";
import { useSurroundingOverlay } from "../../kit/overlays/overlay-layer.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { tellRefusal } from "../tell-refusal.ts";
import { sendFindings } from "./send-findings.ts";

interface ReviewActionsProps {
  review: ArchitectReviewRecord;
  critique: string;
}

/** The ways to take a critique over into the plan. */
export function ReviewActions({ review, critique }: ReviewActionsProps) {
  // The company on screen stands in only where the record names none.
  const { reviewId, planId, sessionId, companyEntityId = companyOnScreen.getState(), verdict } = review;
  // While this sign is shown, the send button reads "Sent" and is disabled.
  const sent = useMomentarySign(2500);
  // Where the dock lies over the chat, nobody would see what comes of it.
  const { close: uncoverChat } = useSurroundingOverlay();

  /** What the owner keeps of it; null when that is nothing. */
  async function readKept() {
    // Asked anew on each click, so that findings rejected since the last one are left out.
    const kept = await withoutRejected(review, critique);
    // Missing points pass as well, since undefined is not 0: the text then goes on without a list.
    // An empty list means that all was rejected only if the review had bullets to begin with; with
    // no bullets, the text is still used.
    if (kept.points?.length !== 0 || review.topBullets.length === 0) return kept;
    showToast("You have rejected all findings of this review.", { tone: "failed" });
    return null;
  }

  async function write() {
    const kept = await readKept();
    if (!kept) return;
    // What it has changed is on screen then.
    await tellRefusal(applyCritiqueToBlueprint({
      reviewId, planId, sessionId, companyEntityId, verdict, providerLabel: formatReviewerLabel(review), points: kept.points, fullCritiqueMarkdown: kept.text,
    }));
  }

  async function send() {
    // Taken before the wait, so that the findings go to the chat that was open at the click, even
    // if another one is opened meanwhile.
    const chatId = getCurrentChatSessionId();
    const kept = await readKept();
    if (!kept) return;
    sendFindings(review, kept.text, chatId);
    sent.show();
    uncoverChat?.();
  }

  return (
    <footer className="flex shrink-0 flex-wrap justify-end gap-2 border-t border-line px-3 py-2">
      <Button kind="quiet" title="Stops the agent and opens the plan in the editor" onClick={() => pauseAgentToEditPlan(review)}>Pause & Edit</Button>
      <Button title="Adds the findings to the plan as they are" onClick={write}>Write into Plan</Button>
      <Button kind="primary" title="Has the agent work the findings into the plan" disabled={sent.isShown} onClick={send}>
        {sent.isShown ? "Sent" : "Send to Chat"}
      </Button>
    </footer>
  );
}
