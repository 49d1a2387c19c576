/*
 * Draws a plan's status as a pill, a dot or a line. All three take label and tone from
 * usePlanStatus, so they agree wherever they stand side by side.
 */
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { classes } from "../kit/classes.ts";
import { StatusLine } from "../kit/layout/StatusLine.tsx";
import { Pill } from "../kit/signs/Pill.tsx";
import { StatusDot } from "../kit/signs/StatusDot.tsx";
import { planStatusPill } from "./plan-status-pill.ts";
import { usePlanAtWork } from "./use-plan-at-work.ts";

export function PlanPill({ plan }: { plan: PlanSummary }) {
  const { label, tone, icon } = usePlanStatus(plan);
  return <Pill tone={tone} icon={icon}>{label}</Pill>;
}

export function PlanDot({ plan }: { plan: PlanSummary }) {
  const { label, tone, isAtWork } = usePlanStatus(plan);
  // The dot breathes when both hold: work on the plan is under way, and its status is
  // “in_progress”.
  return (
    <span className={classes("flex", isAtWork && plan.status === "in_progress" && "animate-breathe")}>
      <StatusDot tone={tone} label={label} />
    </span>
  );
}

export function PlanStatusLine({ plan }: { plan: PlanSummary }) {
  const { label, tone } = usePlanStatus(plan);
  return <StatusLine tone={tone} figures={`Version ${plan.version}`}>{label}</StatusLine>;
}

/**
 * Passes the live work state to planStatusPill, so the look can depend on it, and hands it on for
 * the dot's movement.
 */
function usePlanStatus(plan: PlanSummary) {
  const { isCarriedOut } = usePlanAtWork(plan);
  return { isAtWork: isCarriedOut, ...planStatusPill(plan, isCarriedOut) };
}
