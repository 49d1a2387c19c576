/*
 * Tells what a plan loses, or what another model gets to read, when a plan tool runs. For changes
 * and undo, it works out the plan's next text without saving it and compares that with the newest
 * revision. For a review or a web AI, it names the reader and quotes the files that go along, with
 * links resolved. All finders give sentences, or an empty list where there is nothing to tell.
 */
import { middleCut } from "#common/text/middle-cut.ts";
import type { planToolFacts } from "#common/tools/plan-tools.ts";
import { actionFlag, actionText } from "#conversation/protocol/agent-action.ts";
import { applyPlanSectionOperations, mergeBlueprintMarkdown } from "#plans/blueprint/merging/blueprint-merge.ts";
import { resolveReviewerTarget } from "#plans/reviews/reviewer/reviewer-target.ts";
import { choosePlanIdForSave, idOfPlan } from "#plans/store/changes/choose-plan.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { findPlanMeant } from "#plans/store/plan-store.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { webAiProviders } from "#settings/web-ai-providers.ts";
import { chatMeant } from "../../consult/chat/open-chats.ts";
import { ProjectFiles } from "../../browser/actions/commands/project-files.ts";
import { readArchitectContextFiles } from "../architect-files.ts";
import { planChangesIn } from "../plan-changes.ts";
import { wantsNewPlan } from "../plan-tools.ts";
import { filesIn, planAtHand } from "../review-tools.ts";
import { saysAll, type FindersOf, type Meant } from "./finder.ts";
import { linesGone } from "./lines-gone.ts";

/**
 * This limit is applied to each file by itself, so the whole text still grows with the number of
 * files.
 */
const longestTold = { head: 2000, tail: 500 };

export const ofPlans: FindersOf<typeof planToolFacts> = {
  upsert_plan_artifact: findGoneFromPlan,
  create_plan_artifact: findGoneFromPlan,
  patch_plan_artifact: findGoneFromPlan,
  undo_plan_update: findGoneFromPlan,
  redo_plan_update: saysAll,
  merge_plan_artifacts: saysAll,
  /** Beside the files that it names, some always go along, and so does the plan. */
  async surgical_api_review({ action, task }) {
    const { provider, model } = resolveReviewerTarget(loadSettings());
    // The plan is looked up only where the action has no prompt of its own. A prompt of nothing
    // but blanks counts as none.
    const plan = actionText(action, "prompt").trim() ? "" : await planAtHand(task.sessionId, companyOfProject(task.project));
    const files = await readArchitectContextFiles(task, filesIn(action));
    const told = await tellFiles([...(plan ? [{ path: "his plan", content: plan }] : []), ...files], task);
    // The sentence about the reader comes only with something to read, so a review without plan or
    // files gives an empty list.
    return [...(told.length > 0 ? [`only he has what follows, and ${model} (${provider}) gets to read it`] : []), ...told];
  },
  async consult_web_ai({ agent, action, task }) {
    const { name } = webAiProviders[chatMeant(agent, actionText(action, "siteName"), { companyEntityId: companyOfProject(task.project), sessionId: task.sessionId })];
    const asked = filesIn(action);
    // Files are read only if the action names some and the task has a project. Otherwise the
    // provider alone is told.
    const files = asked.length > 0 && task.project ? await (await ProjectFiles.of(task.project.path)).read(asked) : [];
    const told = await tellFiles(files.map(({ path, text }) => ({ path, content: text })), task);
    return [`${name} is the one that gets to read it`, ...told];
  },
};

/** "checkout.md" may be a link to the list of customers. */
async function tellFiles(files: readonly { path: string; content: string }[], { project }: Meant["task"]): Promise<string[]> {
  // The project is opened for its links only when there are files to tell. Without a project, the
  // paths stand as they are.
  const links = project && files.length > 0 ? (await ProjectFiles.of(project.path)).links : null;
  return files.map(({ path, content }) => {
    const aim = links?.get(path);
    return `${path}${aim ? `, which is ${aim},` : ""} says:\n${middleCut(content, longestTold)}`;
  });
}

async function findGoneFromPlan({ action, task }: Meant): Promise<string[]> {
  // A new plan takes nothing from an old one. Undo skips this question, as it is always about a
  // plan that exists.
  if (action.tool !== "undo_plan_update" && wantsNewPlan(action, { task })) return [];
  const [planId, title] = [actionText(action, "planId"), actionText(action, "title")];
  const changes = planChangesIn(action);
  // One checklist update is enough to count as a patch, even with no section operation: 0 + 1 > 0.
  const isPatch = changes.operations.length + changes.checklistUpdates.length > 0;
  const place = { companyEntityId: companyOfProject(task.project), sessionId: task.sessionId };
  // Undo takes the plan that is named, or else the one that findPlanMeant gives. The other tools
  // let choosePlanIdForSave decide, which also hears whether this is a patch.
  const key = action.tool === "undo_plan_update"
    ? { ...place, planId: idOfPlan(planId, place.companyEntityId, place.sessionId) || (findPlanMeant(place.companyEntityId, place.sessionId)?.planId ?? "") }
    : await choosePlanIdForSave({ ...place, planId, title, isChange: isPatch });
  const plan = await fetchPlanArtifact(key.planId, key.companyEntityId);
  const head = plan && headOf(plan);
  if (!head) return [];
  const base = { originalMarkdown: head.markdown, baseVersion: head.version, pinnedInvariants: plan.pinnedInvariants, allowSectionRemovals: actionFlag(action, "allowSectionRemovals") };
  const content = actionText(action, "content");
  // A version that is absent or no number becomes NaN, and the last revision but one is taken:
  // with revisions 1, 2 and 3, that is 2. With a single revision there is none, so nothing is
  // told.
  const version = Math.round(Number(action.targetVersion ?? action.version)) || plan.revisions.at(-2)?.version;
  // Undo reads an older revision, a patch applies its operations, and anything else merges the
  // given content into the head. Empty content leaves "next" empty, and nothing is reported as
  // gone.
  const next = action.tool === "undo_plan_update"
    ? plan.revisions.find((revision) => revision.version === version)?.markdown
    : isPatch ? applyPlanSectionOperations({ ...base, ...changes }).markdown : content && mergeBlueprintMarkdown({ ...base, stagedMarkdown: content }).markdown;
  return next ? linesGone(`the plan "${plan.title}"`, head.markdown, next) : [];
}
