/*
 * Closes a turn: it settles the final text and error, writes them into the reply's message and
 * gives the text back. Whether the turn has succeeded is decided once, before anything is awaited,
 * and only success ends the task, leaves the queue and runs the checks that may add notes.
 * Archiving and the local model's unloading come after the message is written.
 */
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { evictToColdStorage } from "#conversation/memory/cold-eviction.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { autoVerifyDirectorQa, promoteHiveBlueprint } from "./after-turn-checks.ts";
import { leaveQueue } from "../relay/queued-task.ts";
import type { TurnRun } from "../turn-run.ts";
import { endTask } from "./open-work.ts";
import { joinTexts } from "./shown-text.ts";

export interface TurnEnding {
  text: string;
  error?: string;
  /** The model has reported the whole task done. */
  isTaskFinished?: boolean;
  /** The model waits for an answer, or was cut short. */
  isUnfinished?: boolean;
}

const emptyReply = "The model sent an empty reply. Send the prompt again, or choose another model.";

/** Puts the reply as it will stand. Gives its text. */
export async function finishTurn(run: TurnRun, ending: TurnEnding): Promise<string> {
  const said = joinTexts(joinTexts(run.answer, ending.text), run.isStopped ? "" : run.openRejection);
  const answer = said || (run.isStopped ? "Stopped." : "");
  // A stopped turn shows no error. Otherwise the ending's own error comes first, and the
  // empty-reply text steps in only when there is neither error nor answer.
  const error = run.isStopped ? undefined : (ending.error ?? (answer ? undefined : emptyReply));
  const hasSucceeded = !run.isStopped && !error && !ending.isUnfinished && !run.openRejection;
  if (hasSucceeded) await Promise.all([endTask(run, answer), leaveQueue(run)]);
  // The checks get only the ending's text, but their notes are put after the whole answer.
  const text = hasSucceeded ? answer + (await afterTurnNotes(run, ending.text)) : answer;
  chatStore.patchMessage(run.sessionId, run.replyId, {
    content: text,
    isStreaming: undefined,
    liveStepStatus: undefined,
    reasoningDurationMs: Date.now() - run.startedAt,
    ...(run.usage && { tokenUsage: run.usage }),
    ...(error && { error }),
    ...(run.isStopped && said && { isStopped: true }),
  });
  if (ending.isTaskFinished) archiveFinishedTask(run, text);
  if (run.task.model.provider === "local") localModelHost.scheduleIdleOllamaVramUnload();
  // Without any text, the caller gets the error's words instead.
  return text || (error ?? "");
}

async function afterTurnNotes(run: TurnRun, finalText: string): Promise<string> {
  const verdict = await autoVerifyDirectorQa(run, finalText);
  // Asked again here, since the run may have been stopped while the verdict was awaited.
  return verdict + (run.isStopped ? "" : await promoteHiveBlueprint(run));
}

/** A finished task keeps its end at hand; the model finds the rest again when it matters. */
function archiveFinishedTask({ sessionId }: TurnRun, finalSummaryText: string): void {
  const session = findSession(sessionId);
  // Not awaited, so the turn's end does not wait for the archive.
  if (session) void evictToColdStorage({ session, ledger: getMissionLedger(sessionId), finalSummaryText });
}
