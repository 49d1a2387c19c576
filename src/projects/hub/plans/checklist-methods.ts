import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { isAtMilestone } from "../autopilot/milestone-clock.ts";
import type { ProjectRecord } from "../project-records.ts";
import type { ProjectStore } from "../project-store.ts";
import { stepsTickedIn, withMilestones } from "./milestones.ts";
import type { PlanFiles, SavedFile } from "./plan-files.ts";

type Steps = readonly ChecklistStep[];

/** The project's milestones, which stand in its master plan too. */
export function makeChecklistMethods(store: ProjectStore, { changePlan }: PlanFiles, isAgentAtWork: (projectId: string) => boolean) {
  /** Milestones that were open again when the file couldn't be changed: its old tick says nothing of them. */
  const reopened = new Set<string>();
  /** What stood in the list when the file couldn't be changed: these lines there are the studio's own, whatever has become of them. */
  const unwritten = new Map<string, Steps>();
  const keyOf = (projectId: string, { id }: ChecklistStep) => `${projectId}/${id}`;

  function noteReopened(projectId: string, before: Steps, now: Steps): void {
    const isDone = (steps: Steps, { id }: ChecklistStep) => steps.some((step) => step.id === id && step.status === "done");
    for (const step of now) {
      if (step.status === "done") reopened.delete(keyOf(projectId, step));
      else if (isDone(before, step)) reopened.add(keyOf(projectId, step));
    }
  }

  /** Programs tick what they have done in the file itself. */
  function takeTicks(projectId: string, masterPlan: string, mayTick: (step: ChecklistStep) => boolean = () => true): void {
    const checklist = store.find(projectId)?.checklist ?? [];
    const ticked = new Set(stepsTickedIn(masterPlan, checklist).map(({ id }) => id));
    const isNews = (step: ChecklistStep) => {
      const isTicked = ticked.has(step.id);
      if (!isTicked) reopened.delete(keyOf(projectId, step));
      return step.status !== "done" && isTicked && mayTick(step) && !reopened.has(keyOf(projectId, step));
    };
    if (!checklist.some(isNews)) return;
    const tick = (step: ChecklistStep) => (isNews(step) ? { ...step, status: "done" as const } : step);
    store.update(projectId, (project) => withChecklist(project, project.checklist.map(tick), Date.now()));
  }

  async function changeChecklist(projectId: string, change: (steps: Steps) => Steps): Promise<SavedFile> {
    const project = store.find(projectId);
    if (!project) return { ok: false, message: "Project not found" };
    const before = project.checklist;
    store.update(projectId, (current) => withChecklist(current, change(current.checklist), Date.now()));
    noteReopened(projectId, before, store.find(projectId)?.checklist ?? []);
    const isAsBefore = (step: ChecklistStep) => before.some(({ id, status }) => id === step.id && status === step.status);
    const known = [...(unwritten.get(projectId) ?? []), ...before];
    unwritten.set(projectId, known);
    const isHeldBack = isAgentAtWork(projectId);
    const saved = await changePlan(projectId, project.masterPlanFile, (text) => {
      takeTicks(projectId, text, isAsBefore);
      return withMilestones(text || `# ${project.name} — MASTER PLAN`, store.find(projectId)?.checklist ?? [], known);
    }, { isHeldBack });
    if (saved.ok && !isHeldBack && unwritten.get(projectId) === known) unwritten.delete(projectId);
    await store.persist(projectId);
    return saved;
  }

  return {
    /** "active" is the project that is worked on. The record changes even where the file can't. */
    async updateProjectChecklist(projectId: string, steps: Steps): Promise<SavedFile> {
      return changeChecklist((store.find(projectId) ?? store.activeProject())?.id ?? "", () => steps);
    },

    /** After somebody else has ticked a milestone there. */
    async followMasterPlan(projectId: string): Promise<void> {
      const file = store.find(projectId)?.masterPlanFile;
      if (!file) return;
      await changePlan(projectId, file, (text) => {
        takeTicks(projectId, text);
        return null;
      });
      await store.persist(projectId);
    },

    async addChecklistStep(projectId: string, step: string, verification = ""): Promise<SavedFile> {
      const suffix = Date.now().toString(36).slice(-3);
      return changeChecklist(projectId, (steps) => [...steps, {
        id: `step_${steps.length + 1}_${suffix}`,
        step: step.trim(),
        verification: verification || "Verified complete",
        status: steps.some(({ status }) => status === "in_progress") ? "pending" : "in_progress",
      }]);
    },
  };
}

/** The project is done with its last step, and its stopwatch follows the step at work. */
function withChecklist({ status, completedAt, workspaceState }: ProjectRecord, steps: Steps, now: number): Partial<ProjectRecord> {
  const isDone = steps.length > 0 && steps.every((step) => step.status === "done");
  const { telemetry, turnBaton } = workspaceState;
  const atWork = steps.find((step) => step.status === "in_progress");
  const isNext = atWork !== undefined && atWork.id !== telemetry.activeMilestoneId;
  const milestone = atWork ? { activeMilestoneId: atWork.id, activeMilestoneTitle: atWork.step } : {};
  const followed = {
    ...telemetry,
    ...(isDone ? { activeMilestoneId: null, activeMilestoneTitle: null } : milestone),
    ...((isDone || isNext) && { milestoneStartedAt: isDone ? null : now, elapsedSeconds: 0 }),
  };
  return {
    checklist: [...steps],
    status: isDone ? "completed" : status === "completed" ? "in_progress" : status,
    completedAt: isDone ? now : completedAt,
    // A coding program is timed for the task that it was given.
    workspaceState: { ...workspaceState, telemetry: isAtMilestone(turnBaton) ? telemetry : followed },
  };
}
