import { useState } from "react";
import { applyCritiqueToBlueprint } from "#plans/reviews/plan-critique.ts";
import { pauseAgentToEditPlan } from "#plans/reviews/records/review-application.ts";
import { formatReviewerLabel } from "#plans/reviews/review-labels.ts";
import type { ArchitectReviewRecord } from "#plans/reviews/review-types.ts";
import { companyOnScreen } from "#plans/store/plan-company.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useMomentarySign } from "../../kit/hooks/use-momentary-sign.ts";
import { useSurroundingOverlay } from "../../kit/overlays/overlay-layer.ts";
import { tellRefusal } from "../tell-refusal.ts";
import { sendFindings } from "./send-findings.ts";

interface ReviewActionsProps {
  review: ArchitectReviewRecord;
  critique: string;
}

/** The ways to take a critique over into the plan. */
export function ReviewActions({ review, critique }: ReviewActionsProps) {
  const { reviewId, planId, sessionId, companyEntityId = companyOnScreen.getState(), verdict, topBullets } = review;
  const sent = useMomentarySign(2500);
  const [isWriting, setIsWriting] = useState(false);
  // Where the dock lies over the chat, nobody would see what comes of it.
  const { close: uncoverChat } = useSurroundingOverlay();

  async function write() {
    setIsWriting(true);
    // What it has changed is on screen then.
    await tellRefusal(applyCritiqueToBlueprint({
      reviewId, planId, sessionId, companyEntityId, verdict, providerLabel: formatReviewerLabel(review), topBullets, fullCritiqueMarkdown: critique,
    }));
    setIsWriting(false);
  }

  function send() {
    sendFindings(review, critique);
    sent.show();
    uncoverChat?.();
  }

  return (
    <footer className="flex shrink-0 flex-wrap justify-end gap-2 border-t border-line px-3 py-2">
      <Button kind="quiet" title="Stops the agent and opens the plan in the editor" onClick={() => pauseAgentToEditPlan(review)}>Pause & Edit</Button>
      <Button title="Adds the findings to the plan as they are" isBusy={isWriting} onClick={() => void write()}>Write into Plan</Button>
      <Button kind="primary" title="Has the agent work the findings into the plan" disabled={sent.isShown} onClick={send}>
        {sent.isShown ? "Sent" : "Send to Chat"}
      </Button>
    </footer>
  );
}
