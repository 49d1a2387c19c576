/*
 * Finds the revision whose version is the chosen one in the shared plan state, and otherwise takes
 * what headOf gives: when nothing is chosen, or when the chosen version isn't among the plan's
 * revisions.
 */
import type { PlanArtifact, PlanRevision } from "#common/plans/plan-record.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { plansState } from "#plans/store/plan-store.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";

/** The plan in the version that the owner looks at. */
export function useShownRevision(plan: PlanArtifact | undefined): PlanRevision | undefined {
  const chosen = useServiceState(plansState, ({ selectedVersionByPlanId }) => plan && selectedVersionByPlanId[plan.planId]);
  return plan?.revisions.find(({ version }) => version === chosen) ?? headOf(plan);
}
