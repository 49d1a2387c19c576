/*
 * Turns a plan's status, approval flags and step counts into the label, tone and icon of a pill.
 * The checks run from top to bottom and the first that fits wins, so their order is part of the
 * rule.
 */
import { Check, CirclePlay, LoaderCircle, type LucideIcon, ShieldQuestionMark } from "lucide-react";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import type { Tone } from "../kit/tone.ts";

interface PlanStatusPill {
  label: string;
  tone: Tone;
  icon: LucideIcon;
}

/** How a plan stands, in a word. Where its chat is silent, nobody works on one that is begun. */
export function planStatusPill(
  { status, requiresApproval, neededNoApproval, completedSteps, totalSteps }: Pick<PlanSummary, "status" | "requiresApproval" | "neededNoApproval" | "completedSteps" | "totalSteps">,
  isAtWork = true,
): PlanStatusPill {
  const steps = `(${completedSteps}/${totalSteps})`;
  if (status === "completed") return { label: `Completed ${steps}`, tone: "done", icon: Check };
  // Stands before the check for "in_progress": a plan that still requires approval reads as
  // waiting even when its status says it has begun.
  if (status === "pending_approval" || requiresApproval) return { label: "Awaiting Approval", tone: "waiting", icon: ShieldQuestionMark };
  if (status === "in_progress") return isAtWork ? { label: `Executing ${steps}`, tone: "running", icon: LoaderCircle } : { label: `Begun ${steps}`, tone: "running", icon: CirclePlay };
  if (neededNoApproval) return { label: totalSteps > 0 ? `Ready ${steps}` : "Ready", tone: "neutral", icon: CirclePlay };
  // Whatever is left counts as approved. With 2 of 5 steps done it reads "Approved (2/5)"; without
  // steps the count is dropped.
  return { label: totalSteps > 0 ? `Approved ${steps}` : "Approved Blueprint", tone: "done", icon: Check };
}
