import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { isLocalOnly, modelFromNowOn, type ModelChoice } from "#settings/chosen-model.ts";
import { checkPostTeacherLocalCap, decideCloudTeacherStep } from "./cloud-teacher.ts";

export interface StepModel {
  chosen: ModelChoice;
  /** "3/8" for the third of eight steps that a cloud model may do; "" where the owner's model does it. */
  teacherStep: string;
  /** Set when neither model gets any further. */
  halted: string;
}

const usualTeacherSteps = 8;
const mostLocalStepsAfterwards = 12;
const staleRepairTimeoutMs = 45_000;

/** Who answers each step of a turn: the owner's model, or a cloud model that helps the local one out for a while. */
export class StepModels {
  readonly #tasks: ModelChoice;
  /** A known way with many steps takes its time, above all where the owner is asked on it. */
  #lastProgressAt = Date.now();
  #teacherSteps = 0;
  #localStepsAfterwards = 0;

  constructor(tasks: ModelChoice) {
    this.#tasks = tasks;
  }

  next(settings: AppSettings, hasKnownWorkflow: boolean, stallsInARow: number): StepModel {
    if (stallsInARow === 0) this.#lastProgressAt = Date.now();
    const teacher = this.#decide(settings, hasKnownWorkflow, stallsInARow);
    if (teacher.useCloudTeacher) {
      this.#teacherSteps++;
      dockedBrowserAgent.taskMemory.pendingCloudTeacherRemapEscalation = false;
      const teacherStep = `${this.#teacherSteps}/${this.#teacherSteps + teacher.stepsRemaining - 1}`;
      return { chosen: { provider: teacher.providerId as ProviderId, model: teacher.modelId ?? "" }, teacherStep, halted: "" };
    }
    const cap = checkPostTeacherLocalCap({
      maxPostTeacherLocalSteps: mostLocalStepsAfterwards,
      cloudTeacherActivatedInTask: this.#teacherSteps > 0,
      cloudTeacherStepsUsed: this.#teacherSteps,
      maxCloudTeacherSteps: settings.maxCloudTeacherSteps ?? usualTeacherSteps,
      postTeacherLocalStepsUsed: this.#localStepsAfterwards,
    });
    if (teacher.stepsRemaining === 0) this.#localStepsAfterwards++;
    return { chosen: modelFromNowOn(this.#tasks, settings), teacherStep: "", halted: cap.halted ? (cap.reason ?? "") : "" };
  }

  /** Whether a cloud model would do the next step. */
  hasTeacherFor(settings: AppSettings, hasKnownWorkflow: boolean, stallsInARow: number): boolean {
    return this.#decide(settings, hasKnownWorkflow, stallsInARow).useCloudTeacher;
  }

  #decide(settings: AppSettings, hasKnownWorkflow: boolean, stallsInARow: number): ReturnType<typeof decideCloudTeacherStep> {
    // The known way has been mended so often that it must be found anew.
    const isWayLost = dockedBrowserAgent.taskMemory.pendingCloudTeacherRemapEscalation;
    return decideCloudTeacherStep({
      ...settings,
      activeProvider: modelFromNowOn(this.#tasks, settings).provider,
      strictLocalOnlyMode: isLocalOnly(settings),
      cloudTeacherOnHiveMiss: settings.cloudTeacherOnHiveMiss ?? false,
      preferHumanTeachBeforeCloud: settings.preferHumanTeachBeforeCloud ?? false,
      isOffline: !navigator.onLine,
      maxCloudTeacherSteps: settings.maxCloudTeacherSteps ?? usualTeacherSteps,
      cloudTeacherStepsUsed: this.#teacherSteps,
      hiveBlueprintIsHit: hasKnownWorkflow && !isWayLost,
      consecutiveStallSteps: stallsInARow,
      localReplayElapsedMs: Date.now() - this.#lastProgressAt,
      staleRepairTimeoutMs,
      cloudTeacherAlreadyActive: this.#teacherSteps > 0,
    });
  }
}
