import { projectHub } from "#projects/hub/project-hub.ts";
import type { TurnRun } from "../turn-run.ts";

/** A task that waited in its company's chat is done: it waits no longer. */
export async function leaveQueue(run: TurnRun): Promise<void> {
  const project = projectHub.getActiveProject();
  const task = run.goal;
  if (!project?.queuedTasks.includes(task)) return;
  await projectHub.recordTaskStepCheckpoint({
    step: run.stepLog.at(-1) ?? `Answered: ${task}`,
    queuedTasks: project.queuedTasks.filter((queued) => queued !== task),
  });
  const checklist = projectHub.findProject(project.id)?.checklist ?? [];
  const isTask = ({ step }: (typeof checklist)[number]) => step === task || step.startsWith(`${task} [Routed from `);
  if (checklist.some(isTask)) await projectHub.updateProjectChecklist(project.id, checklist.map((item) => (isTask(item) ? { ...item, status: "done" } : item)));
}
