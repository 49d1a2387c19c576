import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { isAtMilestone } from "../autopilot/milestone-clock.ts";
import type { ProjectRecord } from "../project-records.ts";
import type { ProjectStore } from "../project-store.ts";
import { stepsTickedIn, withMilestones } from "./milestones.ts";
import type { PlanFiles, SavedFile } from "./plan-files.ts";

type Steps = readonly ChecklistStep[];

/** The project's milestones, which stand in its master plan too. */
export function makeChecklistMethods(store: ProjectStore, { changePlan }: PlanFiles, isAgentAtWork: (projectId: string) => boolean) {
  /** Programs tick what they have done in the file itself. */
  function takeTicks(projectId: string, masterPlan: string, mayTick: (step: ChecklistStep) => boolean = () => true): void {
    const { checklist = [], reopenedSteps = [] } = store.find(projectId) ?? {};
    const ticked = new Set(stepsTickedIn(masterPlan, checklist).map(({ id }) => id));
    const stillTicked = reopenedSteps.filter((id) => ticked.has(id));
    const isNews = (step: ChecklistStep) => step.status !== "done" && ticked.has(step.id) && mayTick(step) && !stillTicked.includes(step.id);
    const hasNews = checklist.some(isNews);
    if (!hasNews && stillTicked.length === reopenedSteps.length) return;
    const tick = (step: ChecklistStep) => (isNews(step) ? { ...step, status: "done" as const } : step);
    store.update(projectId, (project) => ({
      ...(hasNews && withChecklist(project, project.checklist.map(tick), Date.now())),
      reopenedSteps: stillTicked,
    }));
  }

  async function changeChecklist(projectId: string, change: (steps: Steps) => Steps): Promise<SavedFile> {
    const project = store.find(projectId);
    if (!project) return { ok: false, message: "Project not found" };
    const before = project.checklist;
    store.update(projectId, (current) => {
      const steps = change(current.checklist);
      return {
        ...withChecklist(current, steps, Date.now()),
        reopenedSteps: reopenedIn(current, steps),
        unwrittenSteps: [...current.unwrittenSteps, ...current.checklist],
      };
    });
    const isAsBefore = (step: ChecklistStep) => before.some(({ id, status }) => id === step.id && status === step.status);
    const known = store.find(projectId)?.unwrittenSteps ?? [];
    const isHeldBack = isAgentAtWork(projectId);
    const saved = await changePlan(projectId, project.masterPlanFile, (text) => {
      takeTicks(projectId, text, isAsBefore);
      return withMilestones(text || `# ${project.name} — MASTER PLAN`, store.find(projectId)?.checklist ?? [], known);
    }, { isHeldBack });
    // Another change may have come since.
    const isLast = store.find(projectId)?.unwrittenSteps.length === known.length;
    if (saved.ok && !isHeldBack && isLast) store.update(projectId, () => ({ unwrittenSteps: [] }));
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

function reopenedIn({ checklist, reopenedSteps }: ProjectRecord, steps: Steps): string[] {
  const wasDone = new Set(checklist.filter(({ status }) => status === "done").map(({ id }) => id));
  return steps.filter(({ id, status }) => status !== "done" && (wasDone.has(id) || reopenedSteps.includes(id))).map(({ id }) => id);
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
