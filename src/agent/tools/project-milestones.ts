import { completeSteps, type ChecklistStep } from "#bots/manager/checklist.ts";
import { isUsualStep } from "#common/projects/new-project-record.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { stepsNamed } from "#plans/blueprint/same-steps.ts";
import { stepsTickedIn } from "#projects/hub/plans/milestones.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { stepToMove } from "./step-status.ts";

type Steps = readonly ChecklistStep[];

/** Milestones that were planned anew: what is done stays, also if only the master plan says so, and so does what other projects have sent here. */
export function withNewMilestones(known: Steps, planned: readonly Partial<ChecklistStep>[], masterPlan = ""): ChecklistStep[] {
  const id = `milestone_${Date.now().toString(36)}`;
  const complete = completeSteps(planned.map((step) => ({ status: "pending" as const, ...step })));
  const ticked = stepsTickedIn(masterPlan, complete);
  const steps = complete.map((step, index) => (
    findSame(known, step, complete) ?? { ...step, id: `${id}_${index + 1}`, status: ticked.includes(step) ? "done" : step.status }
  ));
  const others = known.filter((step) => !steps.includes(step) && !isUntouched(step));
  const isDone = ({ status }: ChecklistStep) => status === "done";
  // Two planned ones can mean the same known one.
  return withOneAtWork([...others.filter(isDone), ...new Set(steps), ...others.filter((step) => !isDone(step))]);
}

/** Those that aren't named. */
export function withoutDropped(known: Steps, dropped: readonly Partial<ChecklistStep>[]): ChecklistStep[] {
  const gone = new Set(dropped.flatMap(({ step = "" }) => allSame(known, step)));
  return known.filter((step) => !gone.has(step));
}

/**
 * A task that builds the project moves its milestones. The plan of the first one gives a new project its own; later tasks, often small,
 * only move those that they name. Gives what went wrong with the master plan, else "".
 */
export async function moveMilestones({ sessionId, project: atWork, replyId }: TaskFacts, steps: Steps): Promise<string> {
  if (!atWork || getSessionIntentClassification(sessionId)?.kind !== "software_director_or_qa") return "";
  const project = await withMilestonesNow(atWork.id);
  if (!project) return "";
  const { checklist } = project;
  const isNew = checklist.length > 0 && checklist.every(isUntouched);
  const moved = isNew ? withNewMilestones([], steps, await readMasterPlan(project)) : withOneAtWork(checklist.map((step) => ({ ...step, status: findSame(steps, step, checklist)?.status ?? step.status })));
  const hasMoved = isNew || moved.some(({ status }, index) => status !== checklist[index]?.status);
  const saved = hasMoved ? await projectHub.updateProjectChecklist(project.id, moved, replyId) : undefined;
  return saved?.ok === false ? `\n⚠️ ${saved.message}` : "";
}

/** Null when the project has none of this name. */
export async function tickMilestone({ project, replyId }: Pick<TaskFacts, "project" | "replyId">, name: string, status: ChecklistStep["status"]): Promise<string | null> {
  const checklist = (project && (await withMilestonesNow(project.id))?.checklist) ?? [];
  const milestone = checklist.find(({ id }) => id === name) ?? stepToMove(allSame(checklist, name), status);
  if (!project || !milestone) return null;
  const moved = withOneAtWork(checklist.map((step) => (step === milestone ? { ...step, status } : step)));
  const { ok, message } = await projectHub.updateProjectChecklist(project.id, moved, replyId);
  return `✅ The project's milestone "${milestone.step}" is ${status}.${ok ? "" : ` ⚠️ ${message}`}`;
}

/** The owner may have changed them in the master plan. */
export async function withMilestonesNow(projectId: string): Promise<ProjectRecord | null> {
  await projectHub.followMasterPlan(projectId);
  return projectHub.findProject(projectId);
}

export async function readMasterPlan({ id, masterPlanFile }: ProjectRecord): Promise<string> {
  return projectHub.readProjectFile(id, masterPlanFile);
}

function withOneAtWork(steps: Steps): ChecklistStep[] {
  const next = steps.some(({ status }) => status === "in_progress") ? undefined : steps.find(({ status }) => status === "pending");
  return steps.map((step) => (step === next ? { ...step, status: "in_progress" } : step));
}

/** Plans repeat steps such as "Run the tests": the second of one list is the second of the other. */
function findSame(steps: Steps, step: ChecklistStep, stepsBesideIt: Steps): ChecklistStep | undefined {
  return allSame(steps, step.step)[allSame(stepsBesideIt, step.step).indexOf(step)];
}

function allSame(steps: Steps, name: string): ChecklistStep[] {
  return stepsNamed(steps.map((known) => ({ label: known.step, known })), name).map(({ known }) => known);
}

function isUntouched({ step, status }: ChecklistStep): boolean {
  return isUsualStep(step) && status !== "done";
}
