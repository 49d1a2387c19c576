/*
 * Moves a plan back and forth between its own revisions. Undo and redo only work out a new split
 * between `revisions` and `undoneRevisions`; `moveInHistory` finds the plan, runs that step inside
 * `changePlan`, and then brings the reviews into line and shows the plan. A revision that leaves
 * one list goes into the other, so the order of the undone ones decides what a redo brings back.
 * `withHistory` carries over the notes and ticks that are newer than the move's cutoff time.
 */
import type { PlanArtifact, PlanChecklistItem, PlanRevision } from "#common/plans/plan-record.ts";
import { parseBlueprintMarkdown } from "../../blueprint/parse-blueprint.ts";
import { pairSteps } from "../../blueprint/same-steps.ts";
import { getReviewApplicationState, setReviewApplicationState } from "../../reviews/records/review-application.ts";
import { findReview } from "../../reviews/records/review-state.ts";
import type { ReviewApplicationState } from "../../reviews/review-types.ts";
import { changePlan } from "../change-plan.ts";
import { companyKeyOf } from "../plan-company.ts";
import { showSavedPlan } from "../plan-display.ts";
import { headFacts, headOf, statusWith, withHeadChanged, withSteps } from "../plan-revision.ts";
import { findPlanMeant, loadPlansForCompany } from "../plan-store.ts";
import type { PlanChangeResult, PlanRedoRequest, PlanUndoRequest } from "../plan-types.ts";
import { findPlanElsewhere, idOfPlan } from "./choose-plan.ts";

/** Goes back to an earlier revision; the later ones wait for a redo. */
export async function undoPlanRevision(
  request: PlanUndoRequest = {},
): Promise<PlanChangeResult<{ undoneFromVersion: number; restoredToVersion: number }>> {
  // Set inside the callback, because the head that is being left is known only there, and read
  // once the change has succeeded.
  let undoneFromVersion = 0;
  const undone = await moveInHistory(request, "undo", (plan) => {
    const { title, revisions, undoneRevisions } = plan;
    const head = revisions.at(-1);
    const before = revisions.at(-2);
    if (!head || !before) return `Plan "${title}" is already at initial revision v${plan.version} — nothing earlier to undo.`;
    const { targetVersion } = request;
    // No target, or one below 1, means a single step back.
    const target = targetVersion !== undefined && targetVersion >= 1 ? targetVersion : before.version;
    // The position is looked up by version number, so the list needn't start at v1 or be without
    // gaps.
    const position = revisions.findIndex(({ version }) => version === target);
    if (position < 0 || target === head.version) {
      return `Revision v${target} is not an earlier revision of "${title}" (current head: v${head.version}).`;
    }
    undoneFromVersion = head.version;
    // From v1 to v4 with target 2, v1 and v2 stay, and v3 and v4 go before what was undone
    // earlier, so the next redo brings v3. The time of v3 is the cutoff for notes and ticks.
    const undone = revisions.slice(position + 1);
    return withHistory(plan, revisions.slice(0, position + 1), [...undone, ...undoneRevisions], undone[0]?.createdAt);
  });
  return undone.ok ? { ...undone, undoneFromVersion, restoredToVersion: undone.fullPlan.version } : undone;
}

/** Brings back the next revision that an undo took away. */
export async function redoPlanRevision(request: PlanRedoRequest = {}): Promise<PlanChangeResult<{ restoredVersion: number }>> {
  const redone = await moveInHistory(request, "redo", (plan) => {
    const [next, ...later] = plan.undoneRevisions;
    return next ? withHistory(plan, [...plan.revisions, next], later, next.createdAt) : "Nothing in the Undo stack to redo.";
  });
  return redone.ok ? { ...redone, restoredVersion: redone.fullPlan.version } : redone;
}

async function moveInHistory(
  { planId, companyEntityId, sessionId, projectPath }: PlanRedoRequest,
  verb: "undo" | "redo",
  move: (plan: PlanArtifact) => PlanArtifact | string,
): Promise<PlanChangeResult> {
  const company = companyKeyOf(companyEntityId);
  await loadPlansForCompany(company);
  // A name that fits no plan is kept as it is and fails in the callback; only a missing one falls
  // back to the plan that the chat means.
  const wantedId = idOfPlan(planId, company, sessionId) || findPlanMeant(company, sessionId)?.planId;
  if (!wantedId) return { ok: false, reason: `No active plan found in workspace to ${verb}.` };
  const key = findPlanElsewhere(wantedId, company) ?? { companyEntityId: company, planId: wantedId };
  const moved = await changePlan(key, (plan) => {
    if (!plan) return { reason: verb === "undo" ? "Plan record could not be loaded from vault." : "Nothing in the Undo stack to redo." };
    const result = move(plan);
    // A string from `move` is the reason for a refusal. The path that the plan already has goes
    // before the one in the request.
    return typeof result === "string" ? { reason: result } : { ...result, projectPath: plan.projectPath || projectPath };
  }, sessionId);
  if (moved.ok) moveCritiques(moved.fullPlan);
  if (moved.ok) showSavedPlan(moved.summary, { attachInlineChatPointer: false, autoOpenRightDock: false, incrementUnreadBadge: false });
  return moved;
}

/** What a review has brought into the plan goes and comes with its revision. */
function moveCritiques({ revisions, undoneRevisions }: PlanArtifact): void {
  // Picks only reviews whose state contradicts the list that their revision is in, so those in
  // other states are left alone. The kept revisions are handled last and have the final say on a
  // review that occurs in both lists.
  const reviewsIn = (some: readonly PlanRevision[], state: ReviewApplicationState) => some.flatMap(({ reviewId = "", version }) => {
    const review = findReview(reviewId);
    return review && getReviewApplicationState(review) === state ? { reviewId, version } : [];
  });
  for (const { reviewId } of reviewsIn(undoneRevisions, "in_plan")) setReviewApplicationState(reviewId, "unapplied");
  for (const { reviewId, version } of reviewsIn(revisions, "unapplied")) setReviewApplicationState(reviewId, "in_plan", { appliedPlanVersion: version });
}

/** The texts change; the notes that the owner has written `since` stay with him, and so do the ticks. */
function withHistory(plan: PlanArtifact, revisions: PlanRevision[], undoneRevisions: PlanRevision[], since = 0): PlanArtifact {
  // The revisions from before the move are passed on purpose: after an undo, the newer ticks are
  // in those that have just left `revisions`.
  const moved = withLaterTicks(since, { ...plan, ...headFacts(revisions, undoneRevisions) }, plan.revisions);
  const { markdown, comments = [], checklist = [], waitsForApproval, title: itsTitle = plan.title } = headOf(moved) ?? {};
  const { title, topBullets } = parseBlueprintMarkdown(markdown, itsTitle);
  // With a cutoff of 1000, a note from 1200 is carried over unless the restored revision has it by
  // id. One from 900 that is missing there stays missing.
  const newNotes = (headOf(plan)?.comments ?? []).filter(({ id, createdAt }) =>
    createdAt >= since && comments.every((note) => note.id !== id));
  // The order counts, as later entries win: a revision that waits for approval overrides the
  // status worked out from its steps.
  return {
    ...(newNotes.length > 0 ? withHeadChanged(moved, { comments: [...comments, ...newNotes] }) : moved),
    title,
    topBullets: topBullets.length > 0 ? topBullets : plan.topBullets,
    // "Completed" with open steps would leave nothing to carry out.
    ...(isUnderWay(plan) && checklist.length > 0 && { status: statusWith(plan, checklist) }),
    // That a later version needed no approval says nothing of this one.
    ...(waitsForApproval && { requiresApproval: true, status: "pending_approval" }),
  };
}

/** Its status tells how many steps are done. */
function isUnderWay({ status }: PlanArtifact): boolean {
  return status === "approved" || status === "in_progress" || status === "completed";
}

/** What is done stays done, whichever version it was ticked in. */
function withLaterTicks(since: number, plan: PlanArtifact, revisions: readonly PlanRevision[]): PlanArtifact {
  const { checklist = [] } = headOf(plan) ?? {};
  const isLater = ({ changedAt }: PlanChecklistItem) => changedAt !== undefined && changedAt >= since;
  const latest = new Map<PlanChecklistItem, PlanChecklistItem>();
  for (const { checklist: steps } of revisions.filter((revision) => revision.checklist.some(isLater))) {
    // Steps are paired across versions, and the latest change from the cutoff on wins. This goes
    // both ways: ticked at 1200 and unticked at 1300, a step ends up open. On equal times, the
    // revision that comes later in the list wins.
    for (const [step, other] of pairSteps(checklist, steps)) {
      if (isLater(other) && (other.changedAt ?? 0) >= (latest.get(step)?.changedAt ?? 0)) latest.set(step, other);
    }
  }
  return latest.size > 0 ? withSteps(plan, checklist.map((step) => ({ ...step, status: latest.get(step)?.status ?? step.status }))) : plan;
}
