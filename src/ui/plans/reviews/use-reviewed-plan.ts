import type { ArchitectReviewRecord } from "#plans/reviews/review-types.ts";
import { plansState } from "#plans/store/plan-store.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** The title of the plan that was reviewed, as long as the plan is there. */
export function useReviewedPlan({ planId }: ArchitectReviewRecord): string | undefined {
  return useServiceState(plansState, ({ plans }) => plans.find((plan) => plan.planId === planId)?.title);
}
