import { firstCharacters } from "#common/text/first-characters.ts";
import { inflightTask } from "#conversation/session/inflight-task.ts";
import { stepLabel } from "../step-label.ts";
import type { TurnRun } from "../turn-run.ts";
import type { DoneStep } from "../workflow-recorder.ts";

/** From here on a crash leaves a task to go on with. */
export function rememberTask(run: TurnRun, currentUrl: string): void {
  inflightTask.update(() => ({ sessionId: run.sessionId, completedSteps: 0, originalPrompt: run.prompt, currentUrl }));
}

export function rememberStep(run: TurnRun, { action, result, urlAfter }: DoneStep): void {
  inflightTask.update(() => ({
    sessionId: run.sessionId,
    completedSteps: run.stepLog.length,
    originalPrompt: run.prompt,
    lastActionSummary: firstCharacters(`${stepLabel(action)}: ${result.replace(/\s+/g, " ").trim()}`, 200),
    currentUrl: urlAfter,
  }));
}

export function forgetTask(run: TurnRun): void {
  inflightTask.update((task) => (task?.sessionId === run.sessionId ? null : task));
}
