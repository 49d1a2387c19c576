import { isUsualStep } from "#common/projects/new-project-record.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";

type ResumedProject = Pick<ProjectRecord, "name" | "path" | "checklist" | "lastTaskPrompt">;

const planFiles = "3 SSOT Plans (MASTER_PLAN.md, ARCHITECTURE.md, PROJECT_TRUTH.md)";

export function nextStepOf({ checklist }: Pick<ProjectRecord, "checklist">): ProjectRecord["checklist"][number] | undefined {
  return checklist.find(({ status }) => status === "in_progress" || status === "pending") ?? checklist.find(({ status }) => status === "failed");
}

/** Whether the owner may call it completed. The steps that every project begins with, nobody ticks where no others were planned. */
export function isWorkedOff({ checklist, queuedTasks, lastCheckpointStep }: Pick<ProjectRecord, "checklist" | "queuedTasks" | "lastCheckpointStep">): boolean {
  const isSettled = ({ step, status }: ProjectRecord["checklist"][number]) => status === "done" || (isUsualStep(step) && lastCheckpointStep !== undefined);
  return checklist.length > 0 && queuedTasks.length === 0 && checklist.every(isSettled);
}

/** What puts the agent back on the project's next task. */
export function resumePrompt(project: ResumedProject): string {
  const { name, path, checklist, lastTaskPrompt } = project;
  // "Workspace initialized for Tea" is nothing to go on with.
  const next = nextStepOf({ checklist: checklist.filter(({ step }) => !isUsualStep(step)) });
  if (next) {
    const done = checklist.filter(({ status }) => status === "done").map(({ step }) => step);
    return `Resume working on project "${name}" (${path}). Check the ${planFiles} and STATE.md. `
      + `Completed steps so far (${done.length}): ${done.join("; ") || "None"}. `
      + `Continue now with the next unfinished task: "${next.step}" (Verification: ${next.verification || "Verify in browser/code"}).`;
  }
  if (lastTaskPrompt) return `Resume unfinished task on project "${name}": ${lastTaskPrompt}`;
  return `Open project "${name}" (${path}), check its ${planFiles}, and continue the next unfinished milestone.`;
}
