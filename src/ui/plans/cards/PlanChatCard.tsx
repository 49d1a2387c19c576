/*
 * Shows a plan from a message in its newest known state, with its progress, a review button and,
 * if it needs one, an approval button. The card's body opens the plan in the dock through a window
 * event, while approval goes through approveAndWatch.
 */
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { isSamePlan } from "#plans/store/plan-key.ts";
import { plansState } from "#plans/store/plan-store.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { ProgressBar } from "../../kit/signs/ProgressBar.tsx";
import type { Tone } from "../../kit/tone.ts";
import { approveAndWatch } from "../approve-and-watch.ts";
import { ReviewPlanButton } from "../council/ReviewPlanButton.tsx";
import { planStatusPill } from "../plan-status-pill.ts";
import { PlanPill } from "../PlanStatus.tsx";
import { CardBullets } from "./CardBullets.tsx";

/** A plan that was written or changed in this chat. A click opens it beside the chat. */
export function PlanChatCard({ plan: shown }: { plan: PlanSummary }) {
  // That of an archived message stands as it was then, and would ask once more for a yes that he has given.
  const newer = useServiceState(plansState, ({ plans }) => plans.find((other) => isSamePlan(other, shown) && other.updatedAt > shown.updatedAt));
  // A message's plan with updatedAt 1 gives way to a stored one with updatedAt 2. At the same or
  // an earlier time the message's own stays.
  const plan = newer ?? shown;
  const { planId, companyEntityId, title, version } = plan;
  const { tone } = planStatusPill(plan);
  // The version goes along, so the dock is asked for the one that this card shows.
  const open = () => sendWindowEvent("daravor-open-right-dock", { tab: "plans", planId, companyEntityId, version });

  // The approval button depends on requiresApproval, not on the status, and it takes the version
  // as its answers value. Review disappears once the plan is completed.
  return (
    <Card
      tone={tone}
      title={title}
      onOpen={open}
      aside={<PlanPill plan={plan} />}
      buttons={
        <>
          <Progress plan={plan} tone={tone} />
          {plan.status !== "completed" && <ReviewPlanButton plan={plan} label="Review" />}
          {plan.requiresApproval && (
            <Button kind="primary" answers={version} onClick={() => approveAndWatch(plan)}>
              Approve & Execute
            </Button>
          )}
        </>
      }
    >
      <CardBullets texts={plan.topBullets} />
    </Card>
  );
}

/**
 * With no steps, just the version is shown, which also avoids dividing 0 by 0. With 1 of 4 steps
 * done the bar stands at 0.25. The word follows the total, so “0 of 1 step” has the singular.
 * Clicks pass through this block to what lies beneath it.
 */
function Progress({ plan: { title, version, totalSteps, completedSteps }, tone }: { plan: PlanSummary; tone: Tone }) {
  return (
    <div className="pointer-events-none! mr-auto flex items-center gap-3 text-label text-soft tabular-nums">
      <span>Version {version}</span>
      {totalSteps > 0 && (
        <>
          <div className="w-24">
            <ProgressBar isThin label={`Steps of ${title}`} value={completedSteps / totalSteps} tone={tone} />
          </div>
          <span>{`${completedSteps} of ${totalSteps} ${totalSteps === 1 ? "step" : "steps"}`}</span>
        </>
      )}
    </div>
  );
}
