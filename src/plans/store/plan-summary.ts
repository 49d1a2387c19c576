/*
 * Cuts a plan down to a summary by trying ever tighter limits until its JSON fits. The first
 * attempt keeps three bullets of 130 characters; while that is too long, two bullets are tried at
 * 105, 80, 55 and 30. If even those don't fit, the project path goes and one bullet of 60 stays,
 * and this last form is returned unmeasured.
 */
import type { PlanHead, PlanSummary } from "#common/plans/plan-record.ts";
import { firstCharacters } from "#common/text/first-characters.ts";

/** In characters, as JSON. */
const longestPlanSummary = 1800;
/**
 * Must run from long to short, since the first length that fits is taken.
 */
const bulletLengths = [105, 80, 55, 30];

/** A plan as lists and chat messages keep it: short, for it travels with every one of them. */
export function compactPlanSummary(plan: PlanHead, sessionId = plan.sessionId): PlanSummary {
  const summary = {
    planId: firstCharacters(plan.planId, 80),
    sessionId: firstCharacters(sessionId, 80) || "default_session",
    companyEntityId: plan.companyEntityId,
    ...(plan.projectPath && { projectPath: firstCharacters(plan.projectPath, 140) }),
    title: firstCharacters(plan.title, 100) || "Implementation Blueprint",
    version: Math.max(1, plan.version),
    status: plan.status,
    riskTier: plan.riskTier,
    requiresApproval: plan.requiresApproval,
    ...(plan.neededNoApproval && { neededNoApproval: true as const }),
    topBullets: bulletsOf(plan, 3, 130),
    totalSteps: plan.totalSteps,
    completedSteps: plan.completedSteps,
    ...(plan.canUndo && { canUndo: true as const }),
    ...(plan.canRedo && { canRedo: true as const }),
    updatedAt: plan.updatedAt,
  };
  if (isShort(summary)) return summary;
  for (const length of bulletLengths) {
    const shorter = { ...summary, topBullets: bulletsOf(plan, 2, length) };
    if (isShort(shorter)) return shorter;
  }
  return { ...summary, projectPath: undefined, topBullets: bulletsOf(plan, 1, 60) };
}

function bulletsOf({ topBullets }: PlanHead, count: number, length: number): string[] {
  return topBullets.slice(0, count).map((bullet) => firstCharacters(bullet, length));
}

function isShort(summary: PlanSummary): boolean {
  // A summary of exactly 1800 counts as too long.
  return JSON.stringify(summary).length < longestPlanSummary;
}
