import type { PlanArtifact, PlanChecklistItem, PlanKey, PlanSummary } from "#common/plans/plan-record.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { someNames } from "#common/text/some-names.ts";
import { withinTag } from "#common/text/within-tag.ts";
import { escapeOutsideText, noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { boxMarks } from "../blueprint/parse-blueprint.ts";
import { stepKey } from "../blueprint/same-steps.ts";
import { findFetchedPlan } from "./fetch-plan.ts";
import { keepPlanAtWork } from "./missions/plan-at-work.ts";
import { companyKeyOf } from "./plan-company.ts";
import { isSamePlan } from "./plan-key.ts";
import { linesByOrigin } from "./plan-origins.ts";
import { headOf } from "./plan-revision.ts";
import { findOpenPlan, isCompanyUnlockedForNewPlan, isOpenPlan, plansOf, plansOfChat } from "./plan-store.ts";

const mostOtherPlans = 6;

/** The plan that a chat works on; undefined when it has none. */
export function findActivePlanForSession(sessionId: string, companyEntityId?: string): PlanSummary | undefined {
  const company = companyKeyOf(companyEntityId);
  const plan = findOpenPlan(company, sessionId);
  // Once the company has completed one, a chat keeps the open one that it has made, and takes up no other.
  return isCompanyUnlockedForNewPlan(company) && plan?.sessionId !== sessionId ? undefined : plan;
}

let planInRequest: PlanArtifact | undefined;

/** The ids of steps only count: those in a reply belong to the plan as it stood when the model was asked. */
export function keepPlanInRequest(sessionId: string, companyEntityId: string): void {
  const plan = findActivePlanForSession(sessionId, companyEntityId);
  if (plan) keepPlanAtWork(sessionId, plan.planId);
  planInRequest = plan && findFetchedPlan(plan.planId, plan.companyEntityId);
}

export function stepsInRequest(plan: PlanKey): readonly PlanChecklistItem[] | undefined {
  return planInRequest && isSamePlan(planInRequest, plan) ? headOf(planInRequest)?.checklist : undefined;
}

/** The owner has deleted the plan since the model was asked: what it writes for that belongs to no other one, and doesn't bring it back. */
export function isDeletedSince({ companyEntityId, planId = "", title = "" }: { companyEntityId?: string; planId?: string; title?: string }): boolean {
  const asked = planInRequest;
  if (asked?.companyEntityId !== companyKeyOf(companyEntityId) || findFetchedPlan(asked.planId, asked.companyEntityId)) return false;
  const names = [planId, title].map(stepKey).filter(Boolean);
  return names.length === 0 || [asked.planId, asked.title].map(stepKey).some((name) => names.includes(name));
}

/** The version that the owner has written since the model was asked, whose text doesn't know of it. */
export function ownersVersionSince(plan: PlanArtifact): number | undefined {
  const read = planInRequest && isSamePlan(planInRequest, plan) ? planInRequest.version : Infinity;
  return plan.revisions.findLast(({ version, source }) => version > read && source === "user_edit")?.version;
}

/**
 * What the model is told of the plan at work: its open steps and the owner's notes. "" when there is none. Where one of
 * the `sent` texts holds the whole plan, the ids of the steps are enough.
 */
export function buildActiveBlueprintPromptBlock(sessionId: string, companyEntityId?: string, sent: readonly string[] = []): string {
  const plan = findActivePlanForSession(sessionId, companyEntityId);
  if (!plan) return "";
  const { title, planId, version, status, completedSteps, totalSteps } = plan;
  const head = headOf(findFetchedPlan(planId, plan.companyEntityId));
  const steps = (head?.checklist ?? []).filter((step) => step.status !== "done").slice(0, 5);
  const isTold = steps.length > 0 && isPlanIn(sent, head?.markdown);
  const notes = (head?.comments ?? []).filter(({ resolved }) => !resolved).slice(0, 4);
  const lines = [
    `[ACTIVE WORKSPACE BLUEPRINT — ${title} (id: ${planId}, v${version}, status: ${status}, progress: ${completedSteps}/${totalSteps})]`,
    isTold && `Remaining Blueprint Steps, counted as the text has them: ${steps.map(({ id }) => id).join(", ")}`,
    !isTold && steps.length > 0 && "Remaining Blueprint Steps:",
    ...(isTold ? [] : steps).map((step) => `- [${boxMarks[step.status]}] (${step.id}) ${step.label}`),
    notes.length > 0 && "User Inline Section Notes (incorporate these):",
    ...notes.map(({ sectionHeading, comment }) => `- [${sectionHeading}]: "${comment}"`),
    otherPlansLine(plan),
  ];
  return escapeOutsideText(lines.filter(Boolean).join("\n"));
}

/** The owner may mean one of them, and only this line tells where it stands. */
function otherPlansLine(plan: PlanSummary): string {
  const others = plansOf(plan.companyEntityId).filter((other) => isOpenPlan(other) && other.planId !== plan.planId).slice(0, mostOtherPlans);
  return others.length > 0 ? `Other open plans: ${others.map(describePlan).join(", ")}` : "";
}

function describePlan(plan: PlanSummary): string {
  const { title, planId, completedSteps, totalSteps } = plan;
  const copy = copyInProject(plan);
  return `"${title}" (id: ${planId}, ${completedSteps}/${totalSteps} steps${copy && `, text: ${copy}`})`;
}

/** The file that other programs can read the plan in; "" without a project. */
export function copyInProject({ planId, projectPath }: Pick<PlanSummary, "planId" | "projectPath">): string {
  return projectPath ? `.daravor/plans/${planId}.md` : "";
}

/** For "Approve it", where several plans of the chat wait for that; else "". */
export function describeWaitingPlans(sessionId: string): string {
  const titles = plansOfChat(sessionId).filter((plan) => plan.requiresApproval && isOpenPlan(plan)).map(({ title }) => `"${title}"`);
  if (titles.length < 2) return "";
  return `[🚦 ${titles.length} PLANS WAIT FOR THE OWNER'S APPROVAL: ${escapeOutsideText(someNames(titles, mostOtherPlans))}. He gives it with the button on the plan's card, or with the plan's name, as in "approve the garden plan". If it isn't clear which he means, ask him.]`;
}

/** The plan itself, for a chat about it: replies only show its card. One that has just made the plan still holds it among the `sent` texts. */
export function buildPlanTextBlock(sessionId: string, companyEntityId?: string, sent: readonly string[] = []): string {
  const plan = findActivePlanForSession(sessionId, companyEntityId);
  const whole = plan && findFetchedPlan(plan.planId, plan.companyEntityId);
  const markdown = headOf(whole)?.markdown;
  if (!whole || !markdown) return "";
  const outsideWords = linesByOrigin(whole.revisions).outside.join("\n");
  if (outsideWords) noteOutsideWords(sessionId, "plan", outsideWords);
  if (isPlanIn(sent, markdown)) return "";
  const copy = copyInProject(whole);
  const note = (omitted: number) => `\n\n... [${omitted} characters left out${copy && `: read them in ${copy} before you change a section there`}] ...\n\n`;
  const text = middleCut(escapeOutsideText(markdown), { head: 16_000, tail: 8_000, note });
  return withinTag("active_blueprint_text", text, ` planId="${plan.planId}" version="${plan.version}"`);
}

function isPlanIn(sent: readonly string[], markdown = ""): boolean {
  const words = wordsOfPlan(markdown);
  return sent.some((text) => wordsOfPlan(text).includes(words));
}

/** Replies hold a plan as a text or within an action, and what is kept of it has other blanks and ticks. */
function wordsOfPlan(text: string): string {
  return text.replace(/\\[nrt]|\[[ xX~/-]\]|[^\p{L}\p{N}]/gu, "");
}
