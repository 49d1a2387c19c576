import { isContinueWord } from "#conversation/ledger/prompt-intents.ts";
import { forgetInflightTask, forgetOwnInflightTask, type InflightTaskRecord } from "#conversation/session/inflight-task.ts";
import { onBroadcast, sendBroadcast } from "#platform/windows/broadcast.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";

type CutOffTask = Pick<InflightTaskRecord, "sessionId" | "originalPrompt">;

/** The owner has taken a cut-off task up, or let it go: no window or browser may offer it any more. */
export function settleCutOffTask({ sessionId, originalPrompt }: CutOffTask): void {
  offerNoMore({ sessionId, originalPrompt });
  sendBroadcast("daravor_cut_off_task", { sessionId, originalPrompt });
}

/** What he is offered to go on with in this chat, and takes up by "continue" instead. */
export function findTakenUpTask(sessionId: string, ownersWords: string): InflightTaskRecord | null {
  const { crashRecovery } = turnState.getState();
  return crashRecovery?.sessionId === sessionId && isContinueWord(ownersWords) ? crashRecovery : null;
}

/** The owner lets the one go that he is offered. */
export function dismissCrashedTask(): void {
  const task = turnState.getState().crashRecovery;
  if (!task) return;
  settleCutOffTask(task);
  if (!getRunningTurn()) forgetInflightTask(task.sessionId);
}

/** Work in its chat has ended well: however the owner has asked for that, it began where the task had been cut off. */
export function settleTaskCutOffIn(sessionId: string): void {
  const { crashRecovery } = turnState.getState();
  if (crashRecovery?.sessionId === sessionId) settleCutOffTask(crashRecovery);
}

/** Gives back what ends it. */
export function followCutOffTasks(): () => void {
  return onBroadcast("daravor_cut_off_task", offerNoMore);
}

function offerNoMore({ sessionId, originalPrompt }: CutOffTask): void {
  const { crashRecovery: offered } = turnState.getState();
  if (offered?.sessionId === sessionId && offered.originalPrompt === originalPrompt) {
    turnState.patch({ crashRecovery: null });
    // A turn that began meanwhile has left its own trace.
    if (!getRunningTurn()) forgetOwnInflightTask(sessionId);
  }
}
