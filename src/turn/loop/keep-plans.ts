import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { someNames } from "#common/text/some-names.ts";
import { stripThinkBlocks } from "#common/text/tagged-blocks.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { extractPlanTags } from "#plans/blueprint/plan-tags.ts";
import { asksForOwnPlan, noteOwnPlan } from "#plans/store/changes/choose-plan.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { shownText } from "../replies/shown-text.ts";
import type { TurnRun } from "../turn-run.ts";

export interface KeptPlans {
  /** The reply without its plans. */
  rest: string;
  /** What the owner is told of them, beside their cards; "" without any. */
  note: string;
  /** Nothing more is done before the owner has said yes. */
  isWaiting: boolean;
}

const mostNamedSections = 4;

/** Saves the plans that a reply holds. */
export async function keepPlans(run: TurnRun, reply: string): Promise<KeptPlans> {
  const { cleanedText, extractedPlans } = extractPlanTags(stripThinkBlocks(reply));
  if (extractedPlans.length === 0) return { rest: reply, note: "", isWaiting: false };
  const { sessionId, task: { project } } = run;
  const place = { sessionId, companyEntityId: companyOfProject(project) };
  const areOwn = extractedPlans.map((plan, index) => (index > 0 && !plan.planId) || asksForOwnPlan(run.goal, { ...plan, ...place }, run.task));
  const isCutOff = !/<\/vyra_plan/i.test(reply);
  const notes: string[] = [];
  let isWaiting = false;
  for (const [index, plan] of extractedPlans.entries()) {
    if (!(await isWanted(run, plan))) {
      notes.push(`The plan “${plan.title}” was not kept.`);
      continue;
    }
    const createNewSeparatePlan = areOwn[index];
    const planId = createNewSeparatePlan ? undefined : plan.planId;
    const saved = await upsertPlanArtifact({ ...plan, ...place, planId, createNewSeparatePlan, projectPath: project?.path || undefined });
    if (saved.ok) {
      run.hasDone = true;
      const { title, version, requiresApproval } = saved.summary;
      if (version === 1) noteOwnPlan(run.task);
      isWaiting ||= requiresApproval;
      const state = isCutOff ? "has broken off" : requiresApproval ? "waits for your approval" : "is ready";
      const leftOut = headOf(saved.fullPlan)?.receipt?.autoRestoredSections ?? [];
      const kept = leftOut.length > 0 ? ` It still has what the new text left out: ${someNames(leftOut.map((name) => `“${name}”`), mostNamedSections)}.` : "";
      // Of a mere change, the reply and the card tell enough.
      const isTold = version > 1 && shownText(cleanedText) !== "" && state === "is ready" && !kept;
      if (!isTold) notes.push(`${version === 1 ? "The plan" : `Version ${version} of the plan`} “${title}” ${state}.${kept}`);
    } else {
      notes.push(`The plan could not be kept, so here is its text. ${saved.reason}\n\n${plan.markdown}`);
    }
  }
  return { rest: cleanedText, note: notes.join("\n\n"), isWaiting };
}

/** Later tasks work from plans, and what the model has read may have led it to write one. So it is judged like the tool that saves them. */
async function isWanted({ sessionId, task, signal }: TurnRun, { title, markdown }: { title: string; markdown: string }): Promise<boolean> {
  if (!getUntrustedInputTaint(sessionId).hasReadOutside) return true;
  const { runOnTheWay } = await import("#agent/browser/actions/run-on-the-way.ts");
  const action = { tool: "upsert_plan_artifact", title, content: markdown };
  const judged = await runOnTheWay({ agent: dockedBrowserAgent, action, task, signal }, async () => "").catch((error: unknown) => {
    if (signal.aborted) return null;
    throw error;
  });
  return judged !== null;
}
