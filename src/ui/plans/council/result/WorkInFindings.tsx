/*
 * Offers a button that has the agent fold the kept findings of a council run into its plan. It
 * shows only while the run's message is the last review of its session and at least one finding is
 * kept. A click reopens the plan, turns to it and then sends a chat message that names the plan by
 * id but doesn't list the findings.
 */
import { chatStore } from "#conversation/session/chat-store.ts";
import type { CouncilRun } from "#plans/council/council-types.ts";
import { isLastReview, keptFindings } from "#plans/council/kept-findings.ts";
import { reopenPlanArtifact } from "#plans/store/changes/owners-changes.ts";
import { workOnPlan } from "#plans/store/plan-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { tellRefusal } from "../../tell-refusal.ts";
import { useCouncilNotes, type CouncilPlace } from "./council-notes.ts";

/** Has the agent work the findings that the owner keeps into the plan. It knows them from the chat. */
export function WorkInFindings({ place, run }: { place: CouncilPlace; run: CouncilRun }) {
  const { sessionId, messageId } = place;
  const keptCount = keptFindings(run, useCouncilNotes(place)).length;
  const isLast = useServiceState(chatStore, () => isLastReview(sessionId, messageId));
  if (!isLast || keptCount === 0) return null;

  async function workIn() {
    // The owner may have turned to another plan since, or have completed this one.
    const plan = { planId: run.planSlug, companyEntityId: run.companyEntityId };
    // Reopening comes first because it can be refused. A refusal ends the work here, before the
    // current plan changes or a message goes out.
    const reopened = await tellRefusal(reopenPlanArtifact(plan));
    if (!reopened.ok) return;
    workOnPlan(plan);
    void sendChatMessage(`Fold the findings into the plan (planId: "${plan.planId}"): those of the last review that I keep.`, undefined, {
      sessionId,
      compactDisplayLabel: `Work ${keptCount === 1 ? "the finding" : `the ${keptCount} findings`} into “${run.planTitle}”`,
    });
  }

  // With 3 of 5 findings kept, the button reads "Work into Plan (3/5)" and the chat label says
  // "the 3 findings".
  return <Button kind="primary" className="self-end" onClick={workIn}>{`Work into Plan (${keptCount}/${run.findings.length})`}</Button>;
}
