import { checkPostTeacherLocalCap, decideCloudTeacherStep } from "#common/guards/run/cloud-teacher.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { chosenModel, type ModelChoice } from "#settings/chosen-model.ts";

export interface StepModel {
  chosen: ModelChoice;
  isTeacher: boolean;
  /** Set when neither model gets any further. */
  halted: string;
}

const usualTeacherSteps = 8;
const mostLocalStepsAfterwards = 12;
const staleRepairTimeoutMs = 45_000;

/** Who answers each step of a turn: the owner's model, or a cloud model that helps the local one out for a while. */
export class StepModels {
  readonly #tasks: ModelChoice;
  readonly #startedAt = Date.now();
  #teacherSteps = 0;
  #localStepsAfterwards = 0;

  constructor(tasks: ModelChoice) {
    this.#tasks = tasks;
  }

  next(settings: AppSettings, hasKnownWorkflow: boolean, stallsInARow: number): StepModel {
    const isLocalOnly = Boolean(settings.strictLocalOnlyMode || settings.privacyModeLocalOnly);
    // From then on nothing more of the task may go into the cloud.
    const chosen = isLocalOnly || settings.activeProvider === "local" ? chosenModel(settings) : this.#tasks;
    const maxCloudTeacherSteps = settings.maxCloudTeacherSteps ?? usualTeacherSteps;
    const teacher = decideCloudTeacherStep({
      ...settings,
      activeProvider: chosen.provider,
      strictLocalOnlyMode: isLocalOnly,
      cloudTeacherOnHiveMiss: settings.cloudTeacherOnHiveMiss ?? false,
      preferHumanTeachBeforeCloud: settings.preferHumanTeachBeforeCloud ?? false,
      isOffline: !navigator.onLine,
      maxCloudTeacherSteps,
      cloudTeacherStepsUsed: this.#teacherSteps,
      hiveBlueprintIsHit: hasKnownWorkflow,
      consecutiveStallSteps: stallsInARow,
      localReplayElapsedMs: Date.now() - this.#startedAt,
      staleRepairTimeoutMs,
      cloudTeacherAlreadyActive: this.#teacherSteps > 0,
    });
    if (teacher.useCloudTeacher) {
      this.#teacherSteps++;
      return { chosen: { provider: teacher.providerId as ProviderId, model: teacher.modelId ?? "" }, isTeacher: true, halted: "" };
    }
    const cap = checkPostTeacherLocalCap({
      maxPostTeacherLocalSteps: mostLocalStepsAfterwards,
      cloudTeacherActivatedInTask: this.#teacherSteps > 0,
      cloudTeacherStepsUsed: this.#teacherSteps,
      maxCloudTeacherSteps,
      postTeacherLocalStepsUsed: this.#localStepsAfterwards,
    });
    if (this.#teacherSteps > 0) this.#localStepsAfterwards++;
    return { chosen, isTeacher: false, halted: cap.halted ? (cap.reason ?? "") : "" };
  }
}
