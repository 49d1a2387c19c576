/*
 * Turns a whole text or a set of single changes into the next revision of a plan, or into a new
 * plan. Both ways first let `choosePlanIdForSave` pick the plan and check whether it was deleted
 * meanwhile. The new revision is then built inside the callback of `changePlan`, from the plan as
 * it is handed over there. A patch without real changes, or for a plan that doesn't exist yet,
 * takes the path of a whole text. After a successful save, `goOnWith` updates the shared state and
 * shows the plan.
 */
import type { PlanArtifact, PlanChecklistItem, PlanKey, PlanRevision, PlanSummary } from "#common/plans/plan-record.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { splitBlueprintSections, titleOf } from "../../blueprint/blueprint-sections.ts";
import {
  applyPlanSectionOperations, formatPlanUpdateReceipt, mergeBlueprintMarkdown, type MergedBlueprint,
} from "../../blueprint/merging/blueprint-merge.ts";
import { patchBlueprint } from "../../blueprint/merging/patch-sections.ts";
import { normalizePlanMarkdown } from "../../blueprint/normalize-plan-markdown.ts";
import { parseBlueprintMarkdown, rewritePlanCheckboxes } from "../../blueprint/parse-blueprint.ts";
import { pairSteps, stepKey, stepsNamed } from "../../blueprint/same-steps.ts";
import { changePlan } from "../change-plan.ts";
import { keepPlanAtWork } from "../missions/plan-at-work.ts";
import { resolvePlanDisplayPolicy, showSavedPlan } from "../plan-display.ts";
import { isDeletedSince, ownersVersionSince } from "../plan-prompt.ts";
import { headOf, withNewRevision } from "../plan-revision.ts";
import { setUnlockedForNewPlan } from "../plan-store.ts";
import { textAsWritten } from "../text-as-written.ts";
import type { PlanChangeResult, PlanDisplayPolicy, PlanPatchRequest, PlanUpsertRequest } from "../plan-types.ts";
import { choosePlanIdForSave } from "./choose-plan.ts";

const deletedPlan = { ok: false, reason: "The owner has deleted it meanwhile." } as const;

/** Saves a whole text: as a new plan, or as the next revision of the plan that it belongs to. */
export async function upsertPlanArtifact(request: PlanUpsertRequest): Promise<PlanChangeResult> {
  // A text without a title is matched by its own heading. This title serves only to choose the
  // plan and to check for a deletion; `saveText` gets the request as it came.
  const title = request.title?.trim() || titleOf(splitBlueprintSections(request.markdown));
  const key = await choosePlanIdForSave({ ...request, title });
  // Edits by the owner, critiques and plans asked for as separate ones are saved even if a plan of
  // that name was deleted.
  const isOfAgent = (request.source ?? "agent") === "agent" && !request.createNewSeparatePlan;
  return isOfAgent && isDeletedSince({ ...request, title }) ? deletedPlan : saveText(key, request);
}

/** Changes single sections, the diagram or steps of a plan, which gives its next revision. */
export async function patchPlanArtifact(request: PlanPatchRequest): Promise<PlanChangeResult> {
  const { operations = [], checklistUpdates = [], mermaidDiagram, fallbackContent = "", ...writing } = request;
  // It may only get another name.
  const hasChanges = operations.length > 0 || checklistUpdates.length > 0 || Boolean(mermaidDiagram?.trim() || (writing.title?.trim() && !fallbackContent.trim()));
  // With `isChange`, and no plan open, the choice may fall on a finished plan: the one named, or
  // else the chat's own.
  const key = await choosePlanIdForSave({ ...writing, isChange: hasChanges });
  if (isDeletedSince(writing)) return deletedPlan;
  if (!hasChanges) return saveText(key, { ...writing, markdown: fallbackContent });

  // This default is only for a plan that begins here. An existing one is patched with
  // `writing.title`, so a change without a title doesn't bring the default name into it.
  const title = writing.title?.trim() || "Implementation Blueprint";
  const saved = await changePlan(key, (plan) => {
    const head = headOf(plan);
    if (!plan || !head) return withText(key, null, { ...writing, markdown: fallbackContent.trim() || patchBlueprint("", { ...request, newTitle: title }) });
    const lost = findLostVersion(plan);
    if (lost) return lost;
    // Steps that an update names, by id or by label, are left out of `earlierSteps`, so their old
    // ticks don't compete with the status now asked for. With steps A, B and C and an update for
    // B, only A and C are passed on.
    const named = new Set(checklistUpdates.flatMap(({ label }) => [
      ...head.checklist.filter(({ id }) => stepKey(id) === stepKey(label)), ...stepsNamed(head.checklist, label),
    ]));
    const text = applyPlanSectionOperations({
      ...request,
      originalMarkdown: head.markdown,
      baseVersion: head.version,
      newTitle: writing.title,
      pinnedInvariants: plan.pinnedInvariants,
    });
    // `source` comes after the spread, so a patch counts as the agent's whatever the request says.
    return withNewRevision(key, plan, text, {
      ...writing,
      source: "agent",
      hasReadOutside: getUntrustedInputTaint(writing.sessionId ?? "").hasReadOutside,
      changeSummary: writing.changeSummary || `v${head.version + 1}: ${formatPlanUpdateReceipt(text.receipt)}`,
      comments: head.comments,
      earlierSteps: head.checklist.filter((step) => !named.has(step)),
    });
  }, writing.sessionId);
  if (saved.ok) goOnWith(saved.summary, writing, { ...resolvePlanDisplayPolicy(writing.displayMode), incrementUnreadBadge: false });
  return saved;
}

async function saveText(key: PlanKey, request: PlanUpsertRequest): Promise<PlanChangeResult> {
  const saved = await changePlan(key, (plan) => withText(key, plan, request), request.sessionId);
  if (saved.ok) goOnWith(saved.summary, request, resolvePlanDisplayPolicy(request.displayMode, request.isBrowserInteractiveOrManualCoop));
  return saved;
}

/** The plan that was saved is the one at work from now on, and comes before the owner. */
function goOnWith(
  summary: PlanSummary, { source = "agent", sessionId, attachToSessionChat }: Partial<PlanUpsertRequest>, policy: PlanDisplayPolicy,
): void {
  // Ends the permission that completing a plan gives. Otherwise the agent's next text could begin
  // yet another plan instead of going on with this one.
  setUnlockedForNewPlan(summary, false);
  // The plan's own session is used here, while the display below gets the session of the request,
  // or none if the plan isn't to be attached to the chat.
  if (source === "agent") keepPlanAtWork(summary.sessionId, summary.planId);
  showSavedPlan(summary, { ...policy, leavesOwnerAtWork: source === "agent" }, attachToSessionChat === false ? undefined : sessionId);
}

function withText(key: PlanKey, plan: PlanArtifact | null, request: PlanUpsertRequest): PlanArtifact | { reason: string } {
  const { source = "agent" } = request;
  const head = headOf(plan);
  const markdown = normalizePlanMarkdown(request.markdown);
  if (!markdown) return { reason: "The plan has no text." };
  // Only the agent's texts are held back here; a critique or an edit by the owner goes through.
  const lost = plan && source === "agent" && findLostVersion(plan);
  if (lost) return lost;
  const isOwners = source === "user_edit";
  // Critiques are merged into the head just like the agent's texts. The owner's edit replaces the
  // text, and a first version has nothing to be merged with; both only have their ticks brought up
  // to date.
  const text = plan && head && !isOwners
    ? mergedText(markdown, plan, head, request)
    : textAsWritten(withTicksSince(markdown, request.stepsFound, head?.checklist), plan);
  return withNewRevision(key, plan, text, {
    ...request,
    source,
    hasReadOutside: source === "agent" && getUntrustedInputTaint(request.sessionId ?? "").hasReadOutside,
    changeSummary: request.changeSummary || summaryOfChange(source, (head?.version ?? 0) + 1, text),
    comments: head?.comments ?? [],
    // What the owner has unticked stays so, and what a reviewer finds again isn't done.
    earlierSteps: source === "agent" ? (head?.checklist ?? []) : [],
  });
}

/** The agent's text would take the place of what the owner has written while it wrote. The next request tells it of that. */
function findLostVersion(plan: PlanArtifact): { reason: string } | undefined {
  const version = ownersVersionSince(plan);
  return version === undefined ? undefined : { reason: `Version ${version} was written by hand meanwhile, and would be lost. Put this into it.` };
}

function mergedText(markdown: string, plan: PlanArtifact, head: PlanRevision, { allowSectionRemovals }: PlanUpsertRequest): MergedBlueprint {
  return mergeBlueprintMarkdown({
    originalMarkdown: normalizePlanMarkdown(head.markdown),
    stagedMarkdown: markdown,
    baseVersion: head.version,
    allowSectionRemovals,
    pinnedInvariants: plan.pinnedInvariants,
  });
}

/** The agent may go on with the plan while the owner writes. */
function withTicksSince(
  markdown: string,
  found: readonly PlanChecklistItem[] = [],
  current: readonly PlanChecklistItem[] = [],
): string {
  const { checklist: written } = parseBlueprintMarkdown(markdown);
  // The two maps form a chain: the step found for a written one is the very object that serves as
  // key into the second map, so both need the same `found` list.
  const [asFound, asItIs] = [pairSteps(written, found), pairSteps(found, current)];
  const checklist = written.map((step) => {
    const before = asFound.get(step);
    // Only a tick that the writer left alone follows the current plan. Open when found, open in
    // the text and done by now gives done. If the text itself changed the tick, or the step is
    // new, the text decides.
    const now = before?.status === step.status ? asItIs.get(before) : undefined;
    return { ...step, status: now?.status ?? step.status };
  });
  return rewritePlanCheckboxes(markdown, checklist);
}

function summaryOfChange(source: PlanRevision["source"], version: number, { receipt }: MergedBlueprint): string {
  // Checked before the source, so a first version gets this summary whoever wrote it.
  if (version === 1) return "Initial blueprint v1";
  if (source === "advisor_critique") return `Applied Senior Architect critique -> v${version}`;
  if (source === "user_edit") return `Edited by user -> v${version}`;
  return `v${version}: ${formatPlanUpdateReceipt(receipt)}`;
}
