import { leaveGoneFolder } from "#agent/task/take-task-facts.ts";
import { pause } from "#common/pause.ts";
import { whenRead } from "#conversation/reading/unread-messages.ts";
import { runAgentLoop } from "./loop/agent-loop.ts";
import type { RoutedMessage } from "./routed-message.ts";
import { speechTest } from "./speech-test.ts";
import { takePlaceOfWhatItCorrects } from "./stop/correct-work.ts";
import { TurnRun } from "./turn-run.ts";
import { endTurn, leaveTurn, takeTurn, waitingIdOf } from "./turn-slot.ts";
import { withCardContext } from "./with-card-context.ts";

/** One that was stopped still writes down how far it has come, and the next one has to know that. */
let lastTurn: Promise<unknown> = Promise.resolve();
const longestEndingMs = 1000;

/** The studio's own agent answers, as soon as no other turn has the browser. Gives the reply's text. */
export async function runTurn(prompt: RoutedMessage): Promise<string> {
  const run = new TurnRun({ ...prompt, text: withCardContext(prompt), maySpeak: speechTest(prompt) });
  const { signal } = run.options;
  if (signal?.aborted) return "";
  const end = () => endTurn(run);
  signal?.addEventListener("abort", end);
  try {
    const admission = takeTurn(run);
    if (waitingIdOf(run)) void takePlaceOfWhatItCorrects(run);
    const isAdmitted = await admission;
    if (!isAdmitted) return "";
    const turn = runAfter(lastTurn, run);
    lastTurn = turn.catch(() => {});
    return await turn;
  } finally {
    signal?.removeEventListener("abort", end);
    // Who has stopped it with a correction gets its place, and may still be on his way.
    if (run.isStopped) void whenRead(run.sessionId).then(() => leaveTurn(run));
    else leaveTurn(run);
  }
}

async function runAfter(before: Promise<unknown>, run: TurnRun): Promise<string> {
  await Promise.all([leaveGoneFolder(run.task), Promise.race([before, pause(longestEndingMs)])]);
  return runAgentLoop(run);
}
