import { isContinueWord } from "#conversation/ledger/prompt-intents.ts";
import { readMessage } from "#conversation/reading/read-message.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { isQueuedAs } from "#projects/hub/routing/routing-methods.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { quickModel } from "../routing/ready-model.ts";
import type { TurnRun } from "../turn-run.ts";

/** "Continue", where tasks and notes from elsewhere came in last, means the first task that waits. "" for all else. */
export function findWaitingTask({ history, ownersWords, task }: TurnRun): string {
  const isMeant = isContinueWord(ownersWords) && endsElsewhere(history.slice(0, -1));
  return (isMeant && task.project?.queuedTasks[0]) || "";
}

/** What he has said with the task holds for it: "Continue" says nothing. */
export function readWaitingTask({ sessionId, signal }: TurnRun, task: string): TurnRun["reading"] {
  return readMessage({ chatId: sessionId, ownersWords: task, atWork: "", asks: "" }, quickModel(loadSettings()), signal);
}

/** What was begun with that word and is done doesn't count: the next task waits as the first one did. */
function endsElsewhere(history: TurnRun["history"]): boolean {
  const [prompt, reply] = history.slice(-2);
  if (history.at(-1)?.routedFromCompanyName !== undefined) return true;
  return prompt?.role === "user" && reply?.role === "assistant" && isContinueWord(prompt.content) && endsElsewhere(history.slice(0, -2));
}

/** A task that waited in its company's chat is done: it waits no longer. Another one may say the same. */
export async function leaveQueue(run: TurnRun): Promise<void> {
  const project = projectHub.findProject(run.task.project?.id ?? "");
  const task = run.goal;
  if (!project?.queuedTasks.includes(task)) return;
  const done = project.checklist.find(({ step, status }) => status !== "done" && isQueuedAs(task, step));
  await projectHub.recordTaskStepCheckpoint({
    projectId: project.id,
    step: run.stepLog.at(-1) ?? `Answered: ${task}`,
    queuedTasks: project.queuedTasks.toSpliced(project.queuedTasks.indexOf(task), 1),
    checklist: project.checklist.map((item) => (item === done ? { ...item, status: "done" } : item)),
  });
}
