import type { PlanSummary } from "#common/plans/plan-record.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { findFetchedPlan } from "./fetch-plan.ts";
import { companyKeyOf } from "./plan-company.ts";
import { headOf } from "./plan-revision.ts";
import { findOpenPlan, isCompanyUnlockedForNewPlan } from "./plan-store.ts";

const planTalk = phrasePattern(
  "plans?", "blueprints?", "master ?plan", "architect", "architecture", "sections?", "mermaid", "visual ?map", "flow ?map",
  "workflow ?map", "diagram", "checklist", "phase ?\\d\\w*", "add (?:this|these|it|that|them) to", "incorporate", "evaluate the entire",
  "undo", "revert", "roll ?back", "restore v\\d+", "redo",
);

/** The plan that a chat works on; undefined when it has none. */
export function findActivePlanForSession(sessionId: string, companyEntityId?: string): PlanSummary | undefined {
  const company = companyKeyOf(companyEntityId);
  return isCompanyUnlockedForNewPlan(company) ? undefined : findOpenPlan(company, sessionId);
}

export function mentionsPlanWork(text: string): boolean {
  return planTalk.test(text);
}

/** What the model is told of the plan at work: its open steps and the owner's notes. "" when there is none. */
export function buildActiveBlueprintPromptBlock(sessionId: string, companyEntityId?: string): string {
  const plan = findActivePlanForSession(sessionId, companyEntityId);
  if (!plan) return "";
  const { title, planId, version, status, completedSteps, totalSteps } = plan;
  const head = headOf(findFetchedPlan(planId, plan.companyEntityId));
  const steps = (head?.checklist ?? []).filter((step) => step.status !== "done").slice(0, 5);
  const notes = (head?.comments ?? []).filter(({ resolved }) => !resolved).slice(0, 4);
  const lines = [
    `[ACTIVE WORKSPACE BLUEPRINT — ${title} (id: ${planId}, v${version}, status: ${status}, progress: ${completedSteps}/${totalSteps})]`,
    steps.length > 0 && "Remaining Blueprint Steps:",
    ...steps.map(({ id, label, status: mark }) => `- [${mark === "in_progress" ? "~" : " "}] (${id}) ${label}`),
    notes.length > 0 && "User Inline Section Notes (incorporate these):",
    ...notes.map(({ sectionHeading, comment }) => `- [${sectionHeading}]: "${comment}"`),
  ];
  return escapeOutsideText(lines.filter(Boolean).join("\n"));
}

/** The plan itself, for a chat about it: replies only show its card. */
export function buildPlanTextBlock(sessionId: string, companyEntityId?: string): string {
  const plan = findActivePlanForSession(sessionId, companyEntityId);
  const markdown = plan && headOf(findFetchedPlan(plan.planId, plan.companyEntityId))?.markdown;
  if (!markdown) return "";
  const text = middleCut(escapeOutsideText(markdown), { head: 16_000, tail: 8_000 });
  return `<active_blueprint_text planId="${plan.planId}" version="${plan.version}">\n${text}\n</active_blueprint_text>`;
}
