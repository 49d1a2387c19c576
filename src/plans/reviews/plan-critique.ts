import type { PlanArtifact, PlanSummary } from "#common/plans/plan-record.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { upsertPlanArtifact } from "../store/changes/save-plan.ts";
import { fetchPlanArtifact } from "../store/fetch-plan.ts";
import { headOf } from "../store/plan-revision.ts";
import { findOpenPlan, loadPlansForCompany, plansOf } from "../store/plan-store.ts";
import { findingsInProse, verdictStart } from "./records/findings-in-prose.ts";
import { setReviewApplicationState } from "./records/review-application.ts";
import type { ReviewVerdict } from "./review-types.ts";

interface CritiqueToApply {
  reviewId: string;
  /** The plan that it is about. */
  planId?: string;
  sessionId?: string;
  companyEntityId: string;
  verdict: ReviewVerdict;
  providerLabel: string;
  /** Those that its text names when they are missing. */
  points?: readonly CritiquePoint[];
  fullCritiqueMarkdown: string;
}

/** One thing that is to be done. */
export interface CritiquePoint {
  point: string;
  /** Why, and how. */
  detail?: string;
}

type AppliedCritique = { ok: true; plan: PlanArtifact; newVersion: number } | { ok: false; reason: string };

/** The plan that a critique goes into: the one that it is about, or where nobody knows that, the company's open one. */
export function findPlanForCritique({ planId, companyEntityId, sessionId }: Pick<CritiqueToApply, "planId" | "companyEntityId" | "sessionId">): PlanSummary | undefined {
  return planId ? plansOf(companyEntityId).find((plan) => plan.planId === planId) : findOpenPlan(companyEntityId, sessionId);
}

/** Writes a critique into its plan, as the next revision; without one it begins a plan. */
export async function applyCritiqueToBlueprint(critique: CritiqueToApply): Promise<AppliedCritique> {
  const { reviewId, sessionId, companyEntityId, providerLabel } = critique;
  await loadPlansForCompany(companyEntityId);
  const target = findPlanForCritique(critique);
  const plan = target ? await fetchPlanArtifact(target.planId, companyEntityId) : null;
  const head = headOf(plan);
  if (target && !head) return { ok: false, reason: "The plan could not be read." };

  const directives = critique.points ?? pointsIn(critique);
  // They all still wait to be done, and a second click would only add them once more.
  if (head && directives.length > 0 && directives.every((directive) => head.markdown.includes(actionItem(directive)))) {
    return { ok: false, reason: "The plan has these points already." };
  }
  const version = (head?.version ?? 0) + 1;
  const saved = await upsertPlanArtifact({
    companyEntityId,
    planId: plan?.planId,
    sessionId: plan?.sessionId ?? sessionId ?? "default_session",
    projectPath: plan?.projectPath,
    title: plan?.title ?? "Architectural Blueprint",
    markdown: head ? `${head.markdown.trimEnd()}\n\n${refinements(critique, directives, version)}` : newBlueprint(critique, directives),
    source: "advisor_critique",
    reviewId,
    changeSummary: head ? `Applied ${providerLabel} critique -> v${version}` : `Created v1 from ${providerLabel} review`,
  });
  if (!saved.ok) return saved;

  const { summary, fullPlan } = saved;
  setReviewApplicationState(reviewId, "in_plan", { appliedPlanVersion: summary.version });
  const shown = { planId: summary.planId, version: summary.version };
  sendWindowEvent("daravor-open-right-dock", { tab: "plans", ...shown });
  if (head) sendWindowEvent("daravor-plan-show-diff", shown);
  return { ok: true, plan: fullPlan, newVersion: summary.version };
}

/** All of them: the review's record holds only the first ones, and shortened. */
function pointsIn({ verdict, fullCritiqueMarkdown }: CritiqueToApply): CritiquePoint[] {
  const found = findingsInProse(fullCritiqueMarkdown).map(({ trap, why, fix }) => ({ point: trap, detail: [why, fix && `Fix: ${fix}`].filter(Boolean).join(" ") }));
  // "Nothing to add" is no step.
  if (found.length > 0 || verdict === "approved") return found;
  return fullCritiqueMarkdown
    .split("\n")
    .map((line) => line.trim())
    .filter((line) => line.length >= 12 && !verdictStart.test(line) && !/^[#|`]/.test(line))
    .slice(0, 4)
    .map((point) => ({ point }));
}

function refinements({ providerLabel, verdict }: CritiqueToApply, directives: readonly CritiquePoint[], version: number): string {
  return [
    "---",
    `## Senior Architect Refinements (v${version} • ${providerLabel})`,
    `> [!IMPORTANT]\n> Verdict: **${verdict.toUpperCase()}** — Applied into Blueprint v${version}.`,
    bulletList(directives),
    directives.length > 0 && `### Critique Action Items\n${actionItems(directives)}`,
  ].filter(Boolean).join("\n\n");
}

function newBlueprint({ providerLabel, verdict, fullCritiqueMarkdown }: CritiqueToApply, directives: readonly CritiquePoint[]): string {
  return [
    `# Architectural Blueprint (Seeded from ${providerLabel})`,
    `> [!IMPORTANT]\n> Generated from Senior Architect Review (${verdict.toUpperCase()}).`,
    `## Key Architectural Directives\n${bulletList(directives)}`,
    `## Critique Details\n${fullCritiqueMarkdown.trim()}`,
    `## Verification & Adjustments Checklist\n${actionItems(directives) || "- [ ] Verify architectural critique items"}`,
  ].join("\n\n");
}

function bulletList(directives: readonly CritiquePoint[]): string {
  return directives.map(({ point, detail }) => `- ${[point, detail].filter(Boolean).join(" ")}`).join("\n");
}

function actionItems(directives: readonly CritiquePoint[]): string {
  return directives.map(actionItem).join("\n");
}

function actionItem({ point }: CritiquePoint): string {
  return `- [ ] Incorporate Advisor adjustment: ${point}`;
}
