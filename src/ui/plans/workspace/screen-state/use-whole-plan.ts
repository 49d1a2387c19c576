/*
 * Reads a plan from the shared store of fetched plans, and starts a fetch on mount and whenever
 * the key changes. The result of the fetch only sets the failure flag; the plan itself reaches the
 * caller through the store.
 */
import { useCallback, useEffect, useState } from "react";
import type { PlanArtifact, PlanKey } from "#common/plans/plan-record.ts";
import { fetchWithCopy } from "#plans/store/change-plan.ts";
import { fetchedPlans } from "#plans/store/fetch-plan.ts";
import { planKeyText } from "#plans/store/plan-key.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";

/** Follows every change, also of other windows. */
export function useWholePlan({ planId, companyEntityId }: PlanKey): { plan?: PlanArtifact; hasFailed: boolean; fetchAgain: () => void } {
  const plan = useServiceState(fetchedPlans, (plans) => plans[planKeyText({ planId, companyEntityId })]?.plan);
  const [hasFailed, setHasFailed] = useState(false);
  // It depends on the two parts of the key, not on the key object, so a new object with equal
  // parts doesn't start another fetch.
  const fetchAgain = useCallback(() => {
    void fetchWithCopy({ planId, companyEntityId }).then((fetched) => setHasFailed(!fetched));
  }, [planId, companyEntityId]);
  useEffect(fetchAgain, [fetchAgain]);
  // A failed fetch stays hidden while the store still holds a copy to show.
  return { plan, hasFailed: hasFailed && !plan, fetchAgain };
}
