/*
 * Draws a card for each plan in plansState and sends what is done with it to the store. Opening a
 * plan selects it and closes the list; a merge closes it only when it went well; deleting leaves
 * it open. The list holds no state of its own, so what it shows follows from the store alone.
 */
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { mergePlanArtifacts } from "#plans/store/changes/merge-plans.ts";
import { undoPlanRevision } from "#plans/store/changes/plan-history.ts";
import { plansState, selectPlan } from "#plans/store/plan-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { dayAndClock } from "../../kit/dates.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { Panel } from "../../kit/layout/Panel.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { deletePlan } from "../delete-plan.ts";
import { PlanPill } from "../PlanStatus.tsx";
import { tellRefusal } from "../tell-refusal.ts";

/** Every plan of the company, to open, to merge and to clear away. */
export function PlanList({ onClose }: { onClose: () => void }) {
  const { plans, activePlanId } = useServiceState(plansState);
  // Undefined when no plan has the active id. Then no card is marked and none offers a merge.
  const active = plans.find(({ planId }) => planId === activePlanId);

  function open({ planId }: PlanSummary) {
    selectPlan(planId);
    onClose();
  }

  // The first plan is the source and the second the target that takes it in. The company's id is
  // read from the source and serves for the merge as well as for its undo.
  async function merge({ planId: sourcePlanId, companyEntityId }: PlanSummary, { planId: targetPlanId }: PlanSummary) {
    const merged = await tellRefusal(mergePlanArtifacts({ sourcePlanId, targetPlanId, companyEntityId }));
    // After a refusal the list stays open, so that another plan can be tried.
    if (!merged.ok) return;
    onClose();
    showToast("Merged. The other plan is still there, too.", {
      // Only the target is named here, because the merge is taken back as a step in that plan's
      // history.
      undo: () => void tellRefusal(undoPlanRevision({ planId: targetPlanId, companyEntityId })),
    });
  }

  return (
    <div className="min-h-0 flex-1">
      <Panel title="All plans">
        {plans.map((plan) => {
          const { planId, title, version, completedSteps, totalSteps, updatedAt } = plan;
          // Comparing the objects is enough, since the active plan was found in this same array.
          // The merge button needs both checks: there must be an active plan, and it must not be
          // this one, or a plan would be merged into itself.
          const isActive = plan === active;
          return (
            <Card
              key={planId}
              tone={isActive ? "running" : "neutral"}
              title={title}
              onOpen={() => open(plan)}
              aside={<PlanPill plan={plan} />}
              buttons={
                <>
                  <p className="pointer-events-none! mr-auto self-center text-label text-soft tabular-nums">
                    {isActive && <span className="font-medium text-running">The active plan · </span>}
                    {`Version ${version} · ${completedSteps}/${totalSteps} steps · ${dayAndClock.format(updatedAt)}`}
                  </p>
                  {active && !isActive && (
                    <Button
                      size="small"
                      title={`Non-destructively merge "${title}" into "${active.title}"`}
                      onClick={() => merge(plan, active)}
                    >
                      Merge Into Active
                    </Button>
                  )}
                  <Button size="small" kind="quiet" title="Delete this plan, and its copy in the project" onClick={() => deletePlan(plan)}>
                    Delete
                  </Button>
                </>
              }
            />
          );
        })}
      </Panel>
    </div>
  );
}
