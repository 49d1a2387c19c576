import { hasPlan } from "#bots/manager/active-task.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { lastParagraphOf } from "#conversation/ledger/prompt-intents.ts";
import { isAsking } from "../replies/shown-text.ts";
import type { TurnRun } from "../turn-run.ts";

/** With its answer the model has done what it could: a later turn takes the task up again only where the owner wants that. */
export async function endTask(run: TurnRun, answer: string): Promise<void> {
  if (!botManager.concernsActiveTask(run.request)) return;
  const lastParagraph = lastParagraphOf(answer);
  if (isAsking(lastParagraph)) return void (await botManager.pauseActiveTaskForUser(lastParagraph));
  const steps = plannedSteps();
  const left = steps.filter(isOpen);
  if (left.length === 0 || (left.length === 1 && run.hasDoneLastStep)) await botManager.completeActiveTask(answer);
  // Neither a plan of which nothing was ever ticked off tells how far the task is, nor one of which nobody knows whether its last step is done.
  else if (left.length === steps.length || (left.length === 1 && run.hasDoneLastStep === null)) await botManager.clearActiveTask();
}

/** The only one that nobody has ticked. The answer itself does it in many a plan. */
export function lastOpenStep({ request }: TurnRun): ChecklistStep | undefined {
  const [step, ...more] = botManager.concernsActiveTask(request) ? plannedSteps().filter(isOpen) : [];
  return more.length === 0 ? step : undefined;
}

function plannedSteps(): readonly ChecklistStep[] {
  const task = botManager.getActiveTaskArtifact();
  return task && hasPlan(task) ? task.checklist : [];
}

function isOpen({ status }: ChecklistStep): boolean {
  return status === "pending" || status === "in_progress";
}
