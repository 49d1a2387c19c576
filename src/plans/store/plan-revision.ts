import type { PlanArtifact, PlanChecklistItem, PlanKey, PlanRevision } from "#common/plans/plan-record.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { MergedBlueprint } from "../blueprint/merging/blueprint-merge.ts";
import { parseBlueprintMarkdown, rewritePlanCheckboxes } from "../blueprint/parse-blueprint.ts";
import { ratePlanRiskGate } from "../blueprint/plan-risk-gate.ts";
import { carryOverChecklistProgress } from "../blueprint/same-steps.ts";
import type { PlanGateMode } from "./plan-types.ts";

export function headOf(plan: PlanArtifact | null | undefined): PlanRevision | undefined {
  return plan?.revisions.at(-1);
}

/** What the owner has noted down about it, a line each. */
export function sectionNotesOf(revision: Pick<PlanRevision, "comments"> | undefined): string {
  return (revision?.comments ?? []).map(({ sectionHeading, comment }) => `- [${sectionHeading}]: ${comment}`).join("\n");
}

interface NewRevision {
  /** Without it the title of the text holds. */
  title?: string;
  /** Where it was written. */
  companyEntityId?: string;
  projectPath?: string;
  sessionId?: string;
  /** As the settings have it when missing. */
  gateMode?: PlanGateMode;
  explicitlyApproved?: boolean;
  source: PlanRevision["source"];
  reviewId?: string;
  hasReadOutside?: boolean;
  changeSummary: string;
  comments: PlanRevision["comments"];
  /** Steps whose ticks the new text takes over. */
  earlierSteps: readonly PlanChecklistItem[];
}

/** The plan with a text as its next revision. What an undo took back is gone with it. */
export function withNewRevision(
  key: PlanKey,
  plan: PlanArtifact | null,
  { markdown, title, pinnedInvariants, receipt }: MergedBlueprint,
  revision: NewRevision,
): PlanArtifact {
  const parsed = parseBlueprintMarkdown(markdown, revision.title?.trim() || title || plan?.title);
  const checklist = carryOverChecklistProgress(parsed.checklist, revision.earlierSteps);
  const text = rewritePlanCheckboxes(markdown, checklist);
  const gate = ratePlanRiskGate({ ...revision, gateMode: revision.gateMode ?? loadSettings().planExecutionGateMode, markdown: text });
  // The work on an approved plan goes on when its owner writes into it, or the agent only ticks its steps.
  const isKnown = plan?.requiresApproval === false
    && ((revision.source === "user_edit" && !revision.hasReadOutside) || rewritePlanCheckboxes(headOf(plan)?.markdown, checklist) === text);
  const requiresApproval = gate.requiresApproval && !isKnown;
  const isApproved = revision.explicitlyApproved || (plan?.requiresApproval === false && !plan.neededNoApproval);
  const now = Date.now();
  const version = (headOf(plan)?.version ?? 0) + 1;
  const head: PlanRevision = {
    version,
    title: parsed.title,
    markdown: text,
    changeSummary: revision.changeSummary,
    source: revision.source,
    reviewId: revision.reviewId,
    receipt,
    waitsForApproval: requiresApproval || undefined,
    hasReadOutside: revision.hasReadOutside || undefined,
    createdAt: now,
    checklist,
    comments: revision.comments,
  };
  return {
    planId: key.planId,
    companyEntityId: key.companyEntityId,
    sessionId: plan?.sessionId ?? revision.sessionId ?? "default_session",
    projectPath: folderOf(plan, revision),
    title: parsed.title,
    topBullets: parsed.topBullets,
    riskTier: gate.riskTier,
    requiresApproval,
    ...(!requiresApproval && !isApproved && { neededNoApproval: true }),
    status: requiresApproval ? "pending_approval" : progressOf(checklist),
    createdAt: plan?.createdAt ?? now,
    pinnedInvariants,
    ...headFacts([...(plan?.revisions ?? []), head], []),
  };
}

/** A plan goes along to the project that its own chat begins for it, and stays where it is when another chat or company writes into it. */
function folderOf(plan: PlanArtifact | null, { companyEntityId, projectPath, sessionId }: NewRevision): string | undefined {
  const isElsewhere = plan && companyEntityId !== undefined && companyEntityId !== plan.companyEntityId;
  const isOthers = plan?.projectPath && sessionId !== plan.sessionId;
  return (!isElsewhere && !isOthers && projectPath) || plan?.projectPath;
}

/** What a plan says of its revisions. */
export function headFacts(revisions: PlanRevision[], undoneRevisions: PlanRevision[]) {
  const { version = 1, checklist = [] } = revisions.at(-1) ?? {};
  return {
    version,
    totalSteps: checklist.length,
    completedSteps: checklist.filter(isDone).length,
    canUndo: revisions.length > 1,
    canRedo: undoneRevisions.length > 0,
    updatedAt: Date.now(),
    revisions,
    undoneRevisions,
  };
}

/** The plan with its newest revision changed in place. */
export function withHeadChanged(plan: PlanArtifact, change: Partial<PlanRevision>): PlanArtifact {
  const revisions = plan.revisions.map((revision, index) => (index === plan.revisions.length - 1 ? { ...revision, ...change } : revision));
  return { ...plan, ...headFacts(revisions, plan.undoneRevisions) };
}

/** The same for the status of its steps, which stands in its text as well. */
export function withSteps(plan: PlanArtifact, steps: readonly PlanChecklistItem[]): PlanArtifact {
  const { markdown, checklist: before = [] } = headOf(plan) ?? {};
  const changedAt = Date.now();
  const checklist = steps.map((step, index) => (step.status === before[index]?.status ? step : { ...step, changedAt }));
  const text = rewritePlanCheckboxes(markdown, checklist);
  // Where the plan is but a list, its card names the step that is next.
  return { ...withHeadChanged(plan, { checklist, markdown: text }), topBullets: parseBlueprintMarkdown(text).topBullets };
}

/** A step as somebody has seen it, in a plan that may have changed since. */
export function findStepAgain(steps: readonly PlanChecklistItem[], seen: PlanChecklistItem): PlanChecklistItem | undefined {
  const alike = steps.filter(({ label }) => label === seen.label);
  const inPhase = alike.filter(({ phase }) => phase === seen.phase);
  const likely = inPhase.length > 0 ? inPhase : alike;
  return likely.find(({ id }) => id === seen.id) ?? likely[0];
}

/** How far the work on a plan is that may be done. */
export function progressOf(checklist: readonly PlanChecklistItem[]): "completed" | "in_progress" | "approved" {
  if (checklist.length > 0 && checklist.every(isDone)) return "completed";
  return checklist.some(isDone) ? "in_progress" : "approved";
}

/** The same for one that may still wait for the owner. */
export function statusWith({ requiresApproval }: Pick<PlanArtifact, "requiresApproval">, checklist: readonly PlanChecklistItem[]): PlanArtifact["status"] {
  const progress = progressOf(checklist);
  return progress === "approved" && requiresApproval ? "pending_approval" : progress;
}

function isDone({ status }: PlanChecklistItem): boolean {
  return status === "done";
}
