/*
 * Moves a plan back and forth through its revisions by shifting them between two lists,
 * `revisions` with the head last and `undoneRevisions` with the next one to redo first. Undo and
 * redo each supply only the shift, or a text that says why there is none. `moveInHistory` finds
 * the plan, runs the shift inside `changePlan` and shows the result. No revision is dropped on the
 * way, so a redo can retrace an undo step by step.
 */
import type { PlanArtifact, PlanRevision } from "#common/plans/plan-record.ts";
import { parseBlueprintMarkdown } from "../blueprint/parse-blueprint.ts";
import { changePlan } from "./change-plan.ts";
import { companyKeyOf } from "./plan-company.ts";
import { showSavedPlan } from "./plan-display.ts";
import type { PlanChangeResult, PlanRedoRequest, PlanUndoRequest } from "./plan-requests.ts";
import { headFacts, headOf } from "./plan-revision.ts";
import { getPlansWorkspaceSnapshot, loadPlansForCompany, plansOf } from "./plan-store.ts";

/** Goes back to an earlier revision; the later ones wait for a redo. */
export async function undoPlanRevision(
  request: PlanUndoRequest = {},
): Promise<PlanChangeResult<{ undoneFromVersion: number; restoredToVersion: number }>> {
  // Set inside the callback, because the plan that comes back no longer has the old head as its
  // last revision.
  let undoneFromVersion = 0;
  const undone = await moveInHistory(request, "undo", (plan) => {
    const { title, revisions, undoneRevisions } = plan;
    const head = revisions.at(-1);
    const before = revisions.at(-2);
    if (!head || !before) return `Plan "${title}" is already at initial revision v${plan.version} — nothing earlier to undo.`;
    const { targetVersion } = request;
    // Without a target, or with one below 1, it goes back a single revision.
    const target = targetVersion !== undefined && targetVersion >= 1 ? targetVersion : before.version;
    const position = revisions.findIndex(({ version }) => version === target);
    if (position < 0 || target === head.version) {
      return `Revision v${target} is not an earlier revision of "${title}" (current head: v${head.version}).`;
    }
    undoneFromVersion = head.version;
    // With v1, v2, v3 and target 1, v1 stays and v2, v3 wait. The newly undone go before those
    // already waiting, so the order stays oldest first.
    return withHistory(plan, revisions.slice(0, position + 1), [...revisions.slice(position + 1), ...undoneRevisions]);
  });
  return undone.ok ? { ...undone, undoneFromVersion, restoredToVersion: undone.fullPlan.version } : undone;
}

/** Brings back the next revision that an undo took away. */
export async function redoPlanRevision(request: PlanRedoRequest = {}): Promise<PlanChangeResult<{ restoredVersion: number }>> {
  const redone = await moveInHistory(request, "redo", (plan) => {
    // Takes the front one: with v2, v3 waiting after v1, a redo gives v1, v2 and leaves v3.
    const [next, ...later] = plan.undoneRevisions;
    return next ? withHistory(plan, [...plan.revisions, next], later) : "Nothing in the Undo stack to redo.";
  });
  return redone.ok ? { ...redone, restoredVersion: redone.fullPlan.version } : redone;
}

async function moveInHistory(
  { planId, companyEntityId, sessionId, projectPath }: PlanRedoRequest,
  verb: "undo" | "redo",
  move: (plan: PlanArtifact) => PlanArtifact | string,
): Promise<PlanChangeResult> {
  const company = companyKeyOf(companyEntityId);
  // Must be awaited first, since the choice of a plan below reads what the store holds for this
  // company.
  await loadPlansForCompany(company);
  // A blank id counts as none: then the active plan is taken, or else the first in the list.
  const wantedId = planId?.trim() || getPlansWorkspaceSnapshot(company).activePlanId || plansOf(company)[0]?.planId;
  if (!wantedId) return { ok: false, reason: `No active plan found in workspace to ${verb}.` };
  const key = { companyEntityId: company, planId: wantedId };
  const moved = await changePlan(key, (plan) => {
    if (!plan) return { reason: verb === "undo" ? "Plan record could not be loaded from vault." : "Nothing in the Undo stack to redo." };
    const result = move(plan);
    // A text from `move` becomes the reason for refusing. An empty project path keeps the plan's
    // own.
    return typeof result === "string" ? { reason: result } : { ...result, projectPath: projectPath || plan.projectPath };
  }, sessionId);
  // With all three off, no card is added, no dock opened and nothing counted as unseen, but a plan
  // on screen is still selected at its new version.
  if (moved.ok) showSavedPlan(moved.summary, { attachInlineChatPointer: false, autoOpenRightDock: false, incrementUnreadBadge: false });
  return moved;
}

function withHistory(plan: PlanArtifact, revisions: PlanRevision[], undoneRevisions: PlanRevision[]): PlanArtifact {
  const moved = { ...plan, ...headFacts(revisions, undoneRevisions) };
  const { title, topBullets } = parseBlueprintMarkdown(headOf(moved)?.markdown, plan.title);
  // A head without bullets keeps those the plan had before the move.
  return { ...moved, title, topBullets: topBullets.length > 0 ? topBullets : plan.topBullets };
}
