/*
 * Carries out the model's plan actions and answers with texts it can act on. An action is read
 * into single changes and judged to begin a plan or to change one: whole texts go through save(),
 * single changes through patch(). Both write to the plan store, log the activity and add warnings
 * drawn from the stored revisions, so these are built only after a successful write. Undo, redo
 * and merge call the store directly. The task is shared state: a first version is noted on it, and
 * wantsNewPlan hands it on when the next action is judged.
 */
import { someNames } from "#common/text/some-names.ts";
import { typedAmount } from "#common/text/typed-number.ts";
import type { planToolFacts } from "#common/tools/plan-tools.ts";
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { actionFlag, actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { formatPlanUpdateReceipt } from "#plans/blueprint/merging/blueprint-merge.ts";
import { patchBlueprint } from "#plans/blueprint/merging/patch-sections.ts";
import { parseBlueprintMarkdown } from "#plans/blueprint/parse-blueprint.ts";
import { pairSteps, stepKey, stepsNamed } from "#plans/blueprint/same-steps.ts";
import { asksForOwnPlan, noteOwnPlan } from "#plans/store/changes/choose-plan.ts";
import { mergePlanArtifacts } from "#plans/store/changes/merge-plans.ts";
import { redoPlanRevision, undoPlanRevision } from "#plans/store/changes/plan-history.ts";
import { patchPlanArtifact, upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { findActivePlanForSession } from "#plans/store/plan-prompt.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import type { PlanChangeResult } from "#plans/store/plan-types.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import type { ToolAnswer } from "../browser/actions/step-result.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { ignoringNothing } from "./ignoring-nothing.ts";
import { emptySectionsIn, otherStatusesIn, planChangesIn, type PlanChanges } from "./plan-changes.ts";
import { consultWebAi, surgicalApiReview } from "./review-tools.ts";

/**
 * The limit for the steps and sections that one warning names, so that a long plan doesn't swell
 * the answer.
 */
const mostNamedSteps = 8;

/**
 * Serves two tools. Operations alone for a known plan go to patch(); a content without operations
 * goes to save(); steps with a title for a new plan are first composed into a text.
 */
const upsertPlan: ExtendedTool = (action, context) => {
  const changes = planChangesIn(action);
  const content = given(action, "content");
  // create_plan_artifact settles it by its name, without a look at the owner's words.
  const isNew = action.tool === "create_plan_artifact" || wantsNewPlan(action, context);
  // A summary beside single changes tells of them, and is no text of the plan.
  const isPatch = changes.operations.length > 0 || (!content && hasAny(changes));
  // A new plan can't be patched, as there is nothing yet to change; its changes become a text
  // below.
  if (isPatch && !isNew) return patch(action, changes, context);
  // The summary serves as the text only where there are neither content nor changes. If that is
  // missing too, save() gets undefined and refuses.
  return save(action, content ?? (isPatch ? composePlan(action, changes) : given(action, "summary")), isNew, context);
};

/**
 * The same choice for the patch tool, which makes a new plan if the owner wants one. A full
 * content then goes before a text composed from the changes.
 */
const patchPlan: ExtendedTool = (action, context) => {
  const changes = planChangesIn(action);
  if (!wantsNewPlan(action, context)) return patch(action, changes, context);
  return save(action, given(action, "content") ?? composePlan(action, changes), true, context);
};

/**
 * Writes a whole text as a new plan or as the next version of one. An empty text is refused before
 * the store is called.
 */
async function save(action: AgentAction, markdown: string | undefined, isNew: boolean, context: ExtendedToolContext): Promise<ToolAnswer> {
  if (!markdown) return `⚠️ ${action.tool} requires non-empty \`content\` Markdown (or use \`patch_plan_artifact\` with \`operations\`).`;
  // The last moment to stop: the signal isn't passed to the store, so the write below runs to its
  // end.
  context.signal.throwIfAborted();
  // For a new plan a given planId is dropped. Models send one along even then: "Wages" with the id
  // of "Shop" has to become v1 of its own and leave "Shop" alone.
  const saved = await upsertPlanArtifact({
    ...writingOf(action, context),
    planId: isNew ? undefined : planIn(action, "planId"),
    markdown,
    source: "agent",
    createNewSeparatePlan: isNew,
  });
  if (!saved.ok) return notSaved(saved);
  const { title, version, planId, totalSteps, completedSteps, requiresApproval } = saved.summary;
  // Version 1 means that a plan has just begun. Noted on the task, it keeps the next action under
  // the same words, such as "Write a brand-new plan for the garden", from beginning another.
  if (version === 1) noteOwnPlan(context.task);
  const receipt = receiptOf(saved);
  // patchPlan comes here only for a new plan, so the answer may speak of a created one.
  if (action.tool === "patch_plan_artifact") {
    context.logActivity("upsert_plan_artifact", `Created New Separate Blueprint "${title}" (v${version})`);
    const created = `Created brand-new separate Blueprint "${title}" (Plan v${version}, id: "${planId}")`;
    return requiresApproval ? waitForApproval(title, `${created} in the Plans Workspace (${totalSteps} steps).`) : `✅ ${created}.`;
  }
  const steps = `${completedSteps}/${totalSteps} steps`;
  // The receipt may be empty. `receipt && …` is then an empty string, and the separator goes with
  // it.
  context.logActivity("upsert_plan_artifact", `Saved Blueprint "${title}" (v${version} • ${steps}${receipt && ` • ${receipt}`})`);
  const plan = `Blueprint "${title}" (Plan v${version}, id: "${planId}"${receipt && ` — ${receipt}`})`;
  // The plan is stored already; what waits for the owner is the work on it.
  if (requiresApproval) return waitForApproval(title, `Saved ${plan} to the encrypted Plans Workspace (${totalSteps} steps).`);
  const next = "It needs no approval. If the owner wants the work itself done, go on with its first open step; if he has asked for the plan alone, show it to him.";
  // The markdown is handed on beside the result, since doneBeforeIn compares what the model wrote
  // with what the store made of it.
  return `✅ Saved ${plan} in the encrypted Plans Workspace (${steps}). ${next}${differencesIn(saved)}${doneBeforeIn(saved, markdown)}`;
}

/**
 * Writes single changes into a plan and leaves the rest of it as it was. A content without
 * readable changes is passed along as `fallbackContent`.
 */
async function patch(action: AgentAction, changes: PlanChanges, context: ExtendedToolContext): Promise<ToolAnswer> {
  const fallbackContent = given(action, "content");
  // Read from the action itself, because planChangesIn has already left these sections out of
  // `changes`.
  const empty = emptySectionsIn(action);
  // Stops where there is nothing to write. If sections were named without a text, the model hears
  // that they stayed and how to remove them; otherwise it gets an example of the parameters. A new
  // title alone is let through.
  if (!hasAny(changes) && !fallbackContent && !isRenamed(action, context)) return empty.length > 0 ? `⚠️ Nothing was changed.${sayKept(empty)}` : `⚠️ ${action.tool} requires \`operations\`, such as [{"heading":"Rollback","content":"…"}], or \`checklistUpdates\`.`;
  context.signal.throwIfAborted();
  const patched = await patchPlanArtifact({
    ...writingOf(action, context),
    planId: planIn(action, "planId"),
    ...changes,
    fallbackContent,
  });
  if (!patched.ok) return notSaved(patched);
  const { title, version, planId, requiresApproval } = patched.summary;
  if (version === 1) noteOwnPlan(context.task);
  // Here the receipt stands in brackets by itself, so an empty one needs a word in its place.
  const receipt = receiptOf(patched) || "verified";
  const differences = differencesIn(patched, empty) + openStepsOf(patched, action);
  // upsert_plan_artifact ends up here as well, with operations or steps for a known plan, and gets
  // a wording of its own. Both are logged as a patch.
  if (action.tool !== "patch_plan_artifact") {
    context.logActivity("patch_plan_artifact", `Surgical Plan Update "${title}" (v${version} • ${receipt})`);
    const updated = `Non-destructively updated "${title}" -> v${version} (${receipt}).`;
    return requiresApproval ? waitForApproval(title, updated) : `✅ ${updated}${differences}`;
  }
  context.logActivity("patch_plan_artifact", `Non-Destructive Plan Patch "${title}" (v${version} • ${receipt})`);
  const plan = `Non-destructively patched Blueprint "${title}" -> Plan v${version} (id: "${planId}" • ${receipt}).`;
  return requiresApproval ? waitForApproval(title, `${plan} Prior revision kept intact for 1-click Undo.`) : `✅ ${plan}${differences}`;
}

const undoPlan: ExtendedTool = async (action, context) => {
  context.signal.throwIfAborted();
  // "v1" and "1" both give 1. Should the amount be 0 or NaN, `||` turns it into undefined, and
  // without a target the undo goes back one version.
  const targetVersion = Math.round(typedAmount(actionText(action, "targetVersion", "version"))) || undefined;
  const undone = await undoPlanRevision({ ...placeOf(context), planId: planIn(action, "planId"), targetVersion });
  if (!undone.ok) return `⚠️ ${undone.reason}`;
  const { undoneFromVersion, restoredToVersion, summary } = undone;
  context.logActivity(action.tool, `Took "${summary.title}" back from v${undoneFromVersion} to v${restoredToVersion}`);
  return `✅ "${summary.title}" stands at v${restoredToVersion} again (id: "${summary.planId}"). "redo_plan_update" brings v${undoneFromVersion} back.`;
};

const redoPlan: ExtendedTool = async (action, context) => {
  context.signal.throwIfAborted();
  const redone = await redoPlanRevision({ ...placeOf(context), planId: planIn(action, "planId") });
  if (!redone.ok) return `⚠️ ${redone.reason}`;
  context.logActivity(action.tool, `Brought v${redone.restoredVersion} of "${redone.summary.title}" back`);
  return `✅ "${redone.summary.title}" stands at v${redone.restoredVersion} again (id: "${redone.summary.planId}").`;
};

/**
 * The plan under `sourcePlanId` is taken into the target. Only the source is required here; a
 * missing target is passed on as undefined for the store to settle.
 */
const mergePlans: ExtendedTool = async (action, context) => {
  const sourcePlanId = planIn(action, "sourcePlanId");
  // Checked before the store is called: without a source there is nothing to take in.
  if (!sourcePlanId) return `⚠️ ${action.tool} needs the "sourcePlanId" of the plan that another one takes in.`;
  context.signal.throwIfAborted();
  const merged = await mergePlanArtifacts({
    ...placeOf(context),
    sourcePlanId,
    targetPlanId: planIn(action, "targetPlanId"),
    mergedTitle: given(action, "mergedTitle", "title"),
  });
  if (!merged.ok) return `⚠️ ${merged.reason}`;
  const { title, version, planId, requiresApproval } = merged.summary;
  context.logActivity(action.tool, `Merged a plan into "${title}" (v${version})`);
  const plan = `Merged into "${title}" -> Plan v${version} (id: "${planId}" • ${receiptOf(merged) || "verified"}).`;
  return requiresApproval ? waitForApproval(title, plan) : `✅ ${plan}`;
};

/** "Call the plan …": there is no other change. */
function isRenamed(action: AgentAction, { task: { sessionId, project } }: ExtendedToolContext): boolean {
  // True for the title "Tea house" while "Shop" is active. Titles are compared by stepKey, so a
  // difference that the key drops is no new name. A section named without a text rules it out,
  // because patch() then has to answer that nothing was changed.
  const title = given(action, "title");
  const plan = findActivePlanForSession(sessionId, companyOfProject(project));
  return title !== undefined && plan !== undefined && emptySectionsIn(action).length === 0 && stepKey(plan.title) !== stepKey(title);
}

/**
 * A blank diagram doesn't count, as planChangesIn has trimmed it to an empty string.
 */
function hasAny({ operations, checklistUpdates, mermaidDiagram }: PlanChanges): boolean {
  return operations.length + checklistUpdates.length > 0 || mermaidDiagram !== "";
}

/**
 * Blank counts as not given. As undefined it lets the callers fall back with `??`, which would
 * keep an empty string.
 */
function given(action: AgentAction, ...parameters: string[]): string | undefined {
  return actionText(action, ...parameters).trim() || undefined;
}

/** Some models copy the whole line that names a plan: '"Garden" (id: plan_1790000000000_a1b2c)'. */
function planIn(action: AgentAction, parameter: string): string | undefined {
  const named = given(action, parameter);
  // A bare title such as "Kitchen" holds no id and goes on unchanged, since the store also finds
  // plans by name. The `&&` keeps undefined as it is.
  return named && (/\bplan_\d{13}_\w+/.exec(named)?.[0] ?? named);
}

/** The text of a new plan that was given in single changes. */
function composePlan(action: AgentAction, changes: PlanChanges): string {
  // Patches an empty text, so that a new plan gets its sections and checklist in the same way as
  // an existing one.
  return patchBlueprint("", { newTitle: given(action, "title") ?? "New Architectural Blueprint", ...changes });
}

/** The owner's own words count before what the model has made of them. */
export function wantsNewPlan(action: AgentAction, { task }: Pick<ExtendedToolContext, "task">): boolean {
  const { sessionId, project, ownersWords } = task;
  const content = actionText(action, "content").trim();
  const named = actionText(action, "title").trim();
  // With a content the title is read by the same parser as the plan, with the named one handed to
  // it; without one the named title is all there is.
  const title = content ? parseBlueprintMarkdown(content, named).title : named;
  const allowSectionRemovals = actionFlag(action, "allowSectionRemovals");
  const plan = { title, planId: planIn(action, "planId"), markdown: content, allowSectionRemovals, companyEntityId: companyOfProject(project), sessionId };
  // The flag decides alone. Otherwise the owner's words are weighed against the title, id and
  // text; if they are empty, the goal in the chat's ledger takes their place.
  return actionFlag(action, "createNewSeparatePlan") || asksForOwnPlan(ownersWords || getMissionLedger(sessionId).goalSummary, plan, task);
}

/**
 * Tells the store which chat, company and project an action belongs to. An empty project path
 * becomes undefined.
 */
function placeOf({ task }: ExtendedToolContext) {
  const { sessionId, project } = task;
  return { sessionId, companyEntityId: companyOfProject(project), projectPath: project?.path || undefined };
}

/**
 * What both ways of writing share. A `summary` describes the change here, even where upsertPlan
 * also uses it as the text.
 */
function writingOf(action: AgentAction, context: ExtendedToolContext) {
  return {
    ...placeOf(context),
    title: given(action, "title"),
    changeSummary: given(action, "changeSummary", "summary"),
    allowSectionRemovals: actionFlag(action, "allowSectionRemovals"),
    // Only where the owner has said so: else the agent has taken the field out of the action.
    explicitlyApproved: actionFlag(action, "explicitlyApproved"),
  };
}

/**
 * Takes only a successful result, since it reads the full plan. The newest revision may have no
 * receipt, and the text can be empty, which callers must allow for.
 */
function receiptOf({ fullPlan }: Extract<PlanChangeResult, { ok: true }>): string {
  return formatPlanUpdateReceipt(headOf(fullPlan)?.receipt);
}

/** Where the plan isn't what the model has written, or has lost more than the owner may want. */
function differencesIn(saved: Extract<PlanChangeResult, { ok: true }>, emptySections: readonly string[] = []): string {
  // The defaults cover a revision without a receipt; then only the sections from the action itself
  // are told.
  const { autoRestoredSections = [], restoredDetailsCount = 0 } = headOf(saved.fullPlan)?.receipt ?? {};
  return lostStepsOf(saved) + sayKept([...emptySections, ...autoRestoredSections], restoredDetailsCount);
}

/** Whoever plans another week writes the same steps, and hasn't done them. */
function doneBeforeIn({ fullPlan }: Extract<PlanChangeResult, { ok: true }>, markdown: string): string {
  // Only steps written as open matter: one that the model has ticked itself is no surprise.
  const written = parseBlueprintMarkdown(markdown).checklist.filter(({ status }) => status === "pending");
  const pairs = pairSteps(written, headOf(fullPlan)?.checklist ?? []);
  // The pairs are keyed by the step objects, so the lookup must use those of `written` and not a
  // second parse. With "Buy tea" done in the plan and open in the text, this gives "Buy tea" in
  // quotes.
  const done = written.filter((step) => pairs.get(step)?.status === "done").map(({ label }) => `"${label}"`);
  return done.length === 0 ? ""
    : ` ⚠️ Done in it already, though you have them open: ${someNames(done, mostNamedSteps)}. If the owner wants another plan, as for another week, take this back with "undo_plan_update", and save it with "createNewSeparatePlan":true.`;
}

/** Of a long plan the model has read only a part, and writes a section anew whose steps it doesn't know. */
function lostStepsOf({ fullPlan }: Extract<PlanChangeResult, { ok: true }>): string {
  // The store has just added the newest revision, so these are the plan before and after the
  // change. With a single revision it lands in `before`, and `now` is undefined.
  const [before, now] = fullPlan.revisions.slice(-2);
  const kept = new Set(now?.checklist.map(({ label }) => stepKey(label)));
  // A first version has lost nothing; without the check for `now` all its steps would count as
  // gone.
  const lost = (now ? (before?.checklist ?? []) : []).filter(({ label }) => !kept.has(stepKey(label)));
  if (lost.length === 0) return "";
  // The number in the answer is the full one: of ten lost steps it says 10 and names eight.
  const steps = lost.slice(0, mostNamedSteps).map(({ label }) => `"${label}"`).join(", ");
  return ` ⚠️ ${lost.length} step(s) are gone from it: ${steps}. If they belong there, take this back with "undo_plan_update" and write the section with them.`;
}

/** It would tell the owner that they are gone. */
function openStepsOf({ fullPlan }: Extract<PlanChangeResult, { ok: true }>, action: AgentAction): string {
  // The revision before this change, so that a step which the action has only now added isn't
  // reported. A plan with one revision has none before it, and nothing is said.
  const before = fullPlan.revisions.at(-2)?.checklist ?? [];
  const kept = otherStatusesIn(action).filter(({ label }) => stepsNamed(before, label).length > 0).map(({ label, status }) => `"${label}" (no step can be "${status}")`);
  return kept.length > 0 ? ` ⚠️ Still open in the plan: ${someNames(kept, mostNamedSteps)}. To take a step out, write its section without it.` : "";
}

function sayKept(sections: readonly string[], detailsCount = 0): string {
  const kept = sections.map((title) => `"${title}"`);
  // Put first, so that the limit on names cuts sections before it cuts this.
  if (detailsCount > 0) kept.unshift(`${detailsCount} row(s), file(s) or data model(s)`);
  return kept.length === 0 ? "" : ` ⚠️ Your text lacks ${someNames(kept, mostNamedSteps)}, so that stayed in the plan. If the owner wants it gone, save it again with "allowSectionRemovals":true.`;
}

/**
 * The outcome is "done" because the plan itself has been saved. `text` is for the model, and
 * `waitsForOwner` holds the sentence that speaks to the owner.
 */
function waitForApproval(title: string, saved: string): ToolAnswer {
  const text = `[PLAN_APPROVAL_GATE_PAUSED] ${saved} Waiting for user "Approve & Execute" click before running implementation mutations.`;
  return { outcome: "done", text, waitsForOwner: `The plan “${title}” waits for your approval.` };
}

function notSaved({ reason }: { reason: string }): string {
  return `❌ The plan was not saved: ${reason}`;
}

/**
 * One handler may stand under two names, as upsertPlan does, and tells them apart by
 * `action.tool`. The wrapped ones also have to cope with values a model fills in without need,
 * such as a planId of "none".
 */
export const planTools: HandlersOf<typeof planToolFacts> = {
  upsert_plan_artifact: ignoringNothing(upsertPlan),
  create_plan_artifact: ignoringNothing(upsertPlan),
  patch_plan_artifact: ignoringNothing(patchPlan),
  undo_plan_update: ignoringNothing(undoPlan),
  redo_plan_update: ignoringNothing(redoPlan),
  merge_plan_artifacts: ignoringNothing(mergePlans),
  surgical_api_review: surgicalApiReview,
  consult_web_ai: consultWebAi,
};
