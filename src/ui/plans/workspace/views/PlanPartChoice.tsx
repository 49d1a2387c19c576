/*
 * Lets the owner choose one lane of the plan, or all of it. The choice goes into the screen state,
 * where PlanDocument reads it and filters the text.
 */
import { useDeferredValue, useMemo } from "react";
import type { PlanArtifact, PlanRevision } from "#common/plans/plan-record.ts";
import { counted } from "#common/text/counted.ts";
import { buildBlueprintLanes, routeDisplayLabel, type BlueprintLane } from "#plans/blueprint/blueprint-views.ts";
import { Select } from "../../../kit/fields/Select.tsx";
import { changePlanScreen, usePlanScreen, wholePlan } from "../screen-state/plan-screen.ts";

/** For a plan that is about several places of the app, or has several sections with steps. */
export function PlanPartChoice({ plan, revision: { markdown } }: { plan: PlanArtifact; revision: PlanRevision }) {
  const part = usePlanScreen(plan, "part") ?? wholePlan;
  // A step that was ticked must not wait for them.
  const settled = useDeferredValue(markdown);
  const lanes = useMemo(() => buildBlueprintLanes(settled), [settled]);
  // One lane alone is no choice, but if it is the chosen one the menu has to stay, as the way back
  // to the whole plan. A chosen part that is no longer among the lanes is shown as the whole plan.
  if (lanes.length < 2 && !lanes.some(({ key }) => key === part)) return null;
  return (
    <Select
      label="Part of the plan"
      options={[{ value: wholePlan, label: "The whole plan" }, ...lanes.map(laneOption)]}
      value={lanes.some(({ key }) => key === part) ? part : wholePlan}
      onChange={(next) => changePlanScreen(plan, { part: next })}
    />
  );
}

/**
 * Facts that don't apply are false and fall out before joining, so no separator is left over. A
 * route gets its display label, or its plain one if that comes out empty.
 */
function laneOption({ key, label, kind, stepCount, fileCount, hasHumanLock }: BlueprintLane) {
  const facts = [stepCount > 0 && counted(stepCount, "step"), fileCount > 0 && counted(fileCount, "file"), hasHumanLock && "needs your approval"];
  return { value: key, label: (kind === "route" && routeDisplayLabel(label)) || label, hint: facts.filter(Boolean).join(" · ") };
}
