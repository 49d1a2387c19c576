import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { directZerudoravozTask } from "#agent/ide-bridge/bridge-methods.ts";
import { programForTask } from "#agent/ide-bridge/bridge-programs.ts";
import type { PlanKey, PlanSummary } from "#common/plans/plan-record.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { withAttachedContext } from "#conversation/reply/pill-block.ts";
import { findPlanProjectFolder } from "#plans/project/plan-project-folder.ts";
import { approvePlanArtifact } from "#plans/store/changes/owners-changes.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { planKeyText } from "#plans/store/plan-key.ts";
import { headOf, sectionNotesOf } from "#plans/store/plan-revision.ts";
import { workOnPlan } from "#plans/store/plan-store.ts";
import type { PlanChangeResult } from "#plans/store/plan-types.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { sendWindowEvent, type PlanApproval } from "#platform/windows/window-events.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { sendChatMessage } from "../send-chat-message.ts";
import { openChatOfPlan } from "../sessions/open-chat-of-plan.ts";

const longestPlan = 24_000;

const underWay = observable<readonly string[]>([]);
/** The plans that the owner has given to the agent and that it hasn't finished with, by their keys. */
export const plansUnderWay: Observable<readonly string[]> = underWay;

/** What the owner approves: the plan as he has read it. */
export type ReadPlan = PlanKey & Pick<PlanSummary, "version">;

/** The owner's yes: from now on the agent works on the plan. */
export async function approvePlan({ planId, companyEntityId, version }: ReadPlan): Promise<PlanChangeResult> {
  const approved = await approvePlanArtifact({ planId, companyEntityId, version });
  if (approved.ok) sendWindowEvent("daravor-execute-approved-plan", { planId, companyEntityId, dispatchedToZerudoravoz: false });
  return approved;
}

/** The owner's yes, with which the coding program gets the plan. Throws when it doesn't get through. */
export async function letProgramBuildPlan({ planId, companyEntityId, version }: ReadPlan): Promise<PlanChangeResult> {
  const approved = await approvePlanArtifact({ planId, companyEntityId, version });
  const plan = approved.ok && (await fetchPlanArtifact(planId, companyEntityId));
  const head = plan ? headOf(plan) : undefined;
  if (!plan || !head) return approved;
  const project = projectInFolder(plan.projectPath) ?? projectInFolder(findPlanProjectFolder(head.markdown, plan.companyEntityId, plan));
  const notes = sectionNotesOf(head);
  const task = [
    project?.path && `Project Path: ${project.path}`,
    `Plan ID: ${plan.planId} (Version v${plan.version})`,
    "Carry out the next unchecked milestone(s) of this approved blueprint, verify the type check and the build, and report over the bridge: fix_ready when it is done, zerudoravoz_reply for words.",
    notes && `Incorporate these inline section notes during execution:\n${notes}`,
    `\n--- APPROVED BLUEPRINT (v${plan.version}) ---\n${firstCharacters(head.markdown, longestPlan)}`,
    head.markdown.length > longestPlan && `The plan goes on in .daravor/plans/${plan.planId}.md.`,
  ];
  await directZerudoravozTask(agent, `Approved Blueprint v${plan.version}: ${plan.title}`, task.filter(Boolean).join("\n"), { project });
  sendWindowEvent("daravor-execute-approved-plan", { planId: plan.planId, companyEntityId: plan.companyEntityId, dispatchedToZerudoravoz: true });
  return approved;
}

export async function executeApprovedPlan(approval: PlanApproval): Promise<void> {
  const key = planKeyText(approval);
  underWay.update((keys) => [...keys, key]);
  try {
    await workOnApprovedPlan(approval);
  } finally {
    underWay.update((keys) => keys.toSpliced(keys.indexOf(key), 1));
  }
}

/** The agent sets to work in the chat that the plan comes from, or stands by while a coding program does the work. */
async function workOnApprovedPlan({ planId, companyEntityId, dispatchedToZerudoravoz }: PlanApproval): Promise<void> {
  const plan = await fetchPlanArtifact(planId, companyEntityId);
  if (!plan) return;
  const { title, version } = plan;
  // The title is the model's: it doesn't belong to what the owner says with his click.
  const approved = `✅ Approved Blueprint (Plan v${version}, id: ${planId})`;
  const task = dispatchedToZerudoravoz
    ? `${approved} and dispatched the build directive directly to Zerudoravoz over the bridge. Confirm what milestone was just handed off to Zerudoravoz (do not edit application source files yourself) and stand by for its fix_ready signal.${describeProgram(plan.projectPath)}`
    : `${approved}. Execute the phased checklist step-by-step now and verify each milestone.`;
  const notes = sectionNotesOf(headOf(plan));
  const prompt = notes ? `${task}\n\nIncorporate the attached section notes during execution.` : task;
  // The owner may have approved it from another chat, and wants to see what comes of it.
  const sessionId = openChatOfPlan(plan);
  workOnPlan(plan);
  // He may have wanted nothing but this plan so far.
  if (!dispatchedToZerudoravoz) setExecutionMode("act");
  await sendChatMessage(withAttachedContext(prompt, notes && `[@plan Section Notes]:\n${notes}`), undefined, {
    sessionId,
    ownersWords: prompt,
    compactDisplayLabel: `✅ Approved “${title}”`,
  });
}

/** Who builds the plan, by the name that its owner knows. */
function describeProgram(folder?: string): string {
  const { name, isThere } = programForTask(agent, folder);
  return ` The coding program is ${name}${isThere ? "" : ", which isn't running at the moment: tell me to start it in the project's folder"}.`;
}
