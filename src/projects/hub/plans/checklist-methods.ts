import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { isAtMilestone } from "../autopilot/milestone-clock.ts";
import type { ProjectRecord } from "../project-records.ts";
import type { ProjectStore } from "../project-store.ts";
import { stepsTickedIn, withMilestones } from "./milestones.ts";
import { withOneList } from "./own-list.ts";
import { withEditsIn, withTicksGone } from "./plan-edits.ts";
import { longestExcerpt, type PlanFiles, type SavedFile } from "./plan-files.ts";

type Steps = readonly ChecklistStep[];

/** The project's milestones, which stand in its master plan too. */
export function makeChecklistMethods(store: ProjectStore, { changePlan }: PlanFiles, isAgentAtWork: (projectId: string) => boolean) {
  /** The owner and his agent also change the steps in the file. What a program has written there in its turn takes none away, nor does an older file. */
  function takeEdits(projectId: string, masterPlan: string, isPutBack: boolean): void {
    const { masterPlanExcerpt = "", masterPlanReadAt = 0, unwrittenSteps = [], workspaceState } = store.find(projectId) ?? {};
    const known = masterPlanExcerpt.replaceAll("\r\n", "\n");
    const { activeDirectiveId, ownerSince = 0 } = workspaceState?.turnBaton ?? {};
    // What the studio has yet to write there can't be missed.
    if (unwrittenSteps.length > 0 || isAgentAtWork(projectId) || masterPlan.startsWith(known)) return;
    const keepsGone = activeDirectiveId !== undefined && ownerSince > masterPlanReadAt;
    const now = Date.now();
    store.update(projectId, (project) => {
      const { checklist } = project;
      const steps = isPutBack ? withTicksGone(checklist, known, masterPlan) : withEditsIn(checklist, known, masterPlan, { keepsGone });
      const isChanged = steps.length !== checklist.length || steps.some((step, index) => step !== checklist[index]);
      return { ...(isChanged && withChecklist(project, steps, now)), masterPlanExcerpt: masterPlan.slice(0, longestExcerpt), masterPlanReadAt: now };
    });
  }

  /** Programs tick what they have done in the file itself. */
  function takeTicks(projectId: string, masterPlan: string, { request, mayTick = () => true }: { request?: string | undefined; mayTick?: (step: ChecklistStep) => boolean } = {}): void {
    const { checklist = [], reopenedSteps = [] } = store.find(projectId) ?? {};
    const ticked = new Set(stepsTickedIn(masterPlan, checklist).map(({ id }) => id));
    const stillTicked = reopenedSteps.filter((id) => ticked.has(id));
    const isNews = (step: ChecklistStep) => step.status !== "done" && ticked.has(step.id) && mayTick(step) && !stillTicked.includes(step.id);
    const hasNews = checklist.some(isNews);
    if (!hasNews && stillTicked.length === reopenedSteps.length) return;
    const tick = (step: ChecklistStep) => (isNews(step) ? { ...step, status: "done" as const, doneFor: request } : step);
    store.update(projectId, (project) => ({
      ...(hasNews && withChecklist(project, project.checklist.map(tick), Date.now())),
      reopenedSteps: stillTicked,
    }));
  }

  async function changeChecklist(projectId: string, change: (steps: Steps) => Steps, request?: string): Promise<SavedFile> {
    const project = store.find(projectId);
    if (!project) return { ok: false, message: "Project not found" };
    const before = project.checklist;
    store.update(projectId, (current) => {
      const wasDone = new Set(current.checklist.filter(isDone).map(({ id }) => id));
      const steps = change(current.checklist).map((step) => (isDone(step) && !wasDone.has(step.id) ? { ...step, doneFor: request } : step));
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
      takeTicks(projectId, text, { request, mayTick: isAsBefore });
      const steps = store.find(projectId)?.checklist ?? [];
      return withMilestones(withOneList(text || `# ${project.name} — MASTER PLAN`, steps, known), steps, known);
    }, { isHeldBack });
    // Another change may have come since.
    const isLast = store.find(projectId)?.unwrittenSteps.length === known.length;
    if (saved.ok && !isHeldBack && isLast) store.update(projectId, () => ({ unwrittenSteps: [] }));
    await store.persist(projectId);
    return saved;
  }

  async function followMasterPlan(projectId: string, { request, isPutBack = false }: { request?: string | undefined; isPutBack?: boolean } = {}): Promise<void> {
    const file = store.find(projectId)?.masterPlanFile;
    if (!file) return;
    await changePlan(projectId, file, (text) => {
      takeEdits(projectId, text, isPutBack);
      takeTicks(projectId, text, { request });
      return null;
    });
    await store.persist(projectId);
  }

  return {
    /** "active" is the project that is worked on. The record changes even where the file can't. `request` names the change of files that has done them. */
    async updateProjectChecklist(projectId: string, steps: Steps, request?: string): Promise<SavedFile> {
      return changeChecklist((store.find(projectId) ?? store.activeProject())?.id ?? "", () => steps, request);
    },

    /** After somebody else may have changed it. `request` names the change of files that has done what is ticked there; `isPutBack` when it stands as it did earlier. */
    followMasterPlan,

    /** The files were put back to how they stood before a change, or after it. Gives the names of the steps that are open or done with that. */
    async turnMilestones(projectId: string, { request, isTakenBack }: { request: string; isTakenBack: boolean }): Promise<string[]> {
      await followMasterPlan(projectId, { isPutBack: true });
      const isMeant = (step: ChecklistStep) => step.doneFor === request && isDone(step) === isTakenBack;
      const meant = store.find(projectId)?.checklist.filter(isMeant) ?? [];
      const turn = (step: ChecklistStep) => (isMeant(step) ? { ...step, status: isTakenBack ? ("pending" as const) : ("done" as const) } : step);
      if (meant.length > 0) await changeChecklist(projectId, (steps) => steps.map(turn), request);
      return meant.map(({ step }) => step);
    },

    async addChecklistStep(projectId: string, step: string, verification = ""): Promise<SavedFile> {
      await followMasterPlan(projectId);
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

function isDone({ status }: ChecklistStep): boolean {
  return status === "done";
}

function reopenedIn({ checklist, reopenedSteps }: ProjectRecord, steps: Steps): string[] {
  const wasDone = new Set(checklist.filter(isDone).map(({ id }) => id));
  return steps.filter(({ id, status }) => status !== "done" && (wasDone.has(id) || reopenedSteps.includes(id))).map(({ id }) => id);
}

/** The project is done with its last step, and its stopwatch follows the step at work. */
function withChecklist({ status, completedAt, workspaceState }: ProjectRecord, steps: Steps, now: number): Partial<ProjectRecord> {
  const areAllDone = steps.length > 0 && steps.every(isDone);
  const { telemetry, turnBaton } = workspaceState;
  const atWork = steps.find((step) => step.status === "in_progress");
  const isNext = atWork !== undefined && atWork.id !== telemetry.activeMilestoneId;
  const milestone = atWork ? { activeMilestoneId: atWork.id, activeMilestoneTitle: atWork.step } : {};
  const followed = {
    ...telemetry,
    ...(areAllDone ? { activeMilestoneId: null, activeMilestoneTitle: null } : milestone),
    ...((areAllDone || isNext) && { milestoneStartedAt: areAllDone ? null : now, elapsedSeconds: 0 }),
  };
  return {
    checklist: [...steps],
    status: areAllDone ? "completed" : status === "completed" ? "in_progress" : status,
    completedAt: areAllDone ? now : completedAt,
    // A coding program is timed for the task that it was given.
    workspaceState: { ...workspaceState, telemetry: isAtMilestone(turnBaton) ? telemetry : followed },
  };
}
