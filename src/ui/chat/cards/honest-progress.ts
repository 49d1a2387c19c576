export interface ProgressStep {
  title: string;
  /** "done", "skipped" and "in_progress" count; any other is a step that is still to come. */
  status: string;
}

export interface PlanProgress {
  completedCount: number;
  totalActionableCount: number;
}

export interface HonestProgress {
  mode: "deterministic" | "indeterminate" | "idle";
  completedSteps: number;
  totalSteps: number;
  /** From 0 to 100; null without steps to count. */
  percent: number | null;
  activeStepTitle: string | null;
  planPercent: number | null;
  planLabel: string | null;
}

/** How far a task is. Only a list of steps gives a percentage. */
export function computeHonestProgress(
  steps: readonly ProgressStep[] | null | undefined,
  isRunning = false,
  planProgress?: PlanProgress,
): HonestProgress {
  const list = Array.isArray(steps) ? steps : [];
  const completedSteps = list.filter(({ status }) => status === "done" || status === "skipped").length;
  const hasSteps = list.length > 0;
  return {
    mode: hasSteps ? "deterministic" : isRunning ? "indeterminate" : "idle",
    completedSteps,
    totalSteps: list.length,
    percent: hasSteps ? toPercent(completedSteps, list.length) : null,
    activeStepTitle: list.find(({ status }) => status === "in_progress")?.title ?? null,
    ...planFigures(planProgress),
  };
}

function planFigures(plan: PlanProgress | undefined): Pick<HonestProgress, "planPercent" | "planLabel"> {
  if (!plan || !(plan.totalActionableCount > 0)) return { planPercent: null, planLabel: null };
  const { completedCount, totalActionableCount } = plan;
  const planPercent = toPercent(completedCount, totalActionableCount);
  return { planPercent, planLabel: `Overall Plan: ${completedCount}/${totalActionableCount} milestones · ${planPercent}%` };
}

function toPercent(part: number, whole: number): number {
  return Math.min(100, Math.max(0, Math.round((part / Math.max(1, whole)) * 100)));
}
