/*
 * Puts together the record of a running turn from the run, its options and the docked browser's
 * state, and passes it on as the task in flight.
 */
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { withoutOutsideData } from "#common/guards/outside-data.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { noteInflightTask } from "#conversation/session/inflight-task.ts";
import { hasTypedWords } from "../send-chat-options.ts";
import type { TurnRun } from "../turn-run.ts";

/** Notes how far a turn has come, so that a crash leaves a task to go on with. */
export function traceTask(run: TurnRun, lastAction = ""): void {
  // Steps done before a resume count too: 3 from then and 2 in this log give 5. Outside data goes
  // before the cut to one line.
  noteInflightTask({
    sessionId: run.sessionId,
    completedSteps: (run.options.resumes?.completedSteps ?? 0) + run.stepLog.length,
    originalPrompt: run.goal,
    ownersWords: run.ownersWords,
    hasTyped: hasTypedWords(run.options),
    page: run.page,
    lastActionSummary: firstCharacters(withoutOutsideData(lastAction).split("\n", 1)[0] ?? "", 200),
    currentUrl: dockedBrowserAgent.getState().currentUrl,
    bridgeTaskId: run.options.bridgeTaskId,
    label: run.options.compactDisplayLabel,
    replyId: run.replyId || undefined,
  });
}
