import { hasPlan } from "#bots/manager/active-task.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { lastParagraphOf } from "#conversation/ledger/prompt-intents.ts";
import { isAsking } from "../replies/shown-text.ts";
import type { TurnRun } from "../turn-run.ts";

/** With its answer the model has done what it could: a later turn takes the task up again only where the owner wants that. */
export async function endTask({ request }: TurnRun, answer: string): Promise<void> {
  if (!botManager.concernsActiveTask(request)) return;
  const lastParagraph = lastParagraphOf(answer);
  if (isAsking(lastParagraph)) return void (await botManager.pauseActiveTaskForUser(lastParagraph));
  const task = botManager.getActiveTaskArtifact();
  const steps = task && hasPlan(task) ? task.checklist : [];
  const left = steps.filter(({ status }) => status === "pending" || status === "in_progress").length;
  // The answer itself is the last step of many a plan.
  if (left <= 1) await botManager.completeActiveTask(answer);
  // A plan of which nothing was ever ticked off doesn't tell how far the task is.
  else if (left === steps.length) await botManager.clearActiveTask();
}
