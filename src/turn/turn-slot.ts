import { createId } from "#common/ids.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { returnToComposer } from "#conversation/session/composer-draft.ts";
import { forgetInflightTask } from "#conversation/session/inflight-task.ts";
import { traceTask } from "./loop/task-trace.ts";
import type { TurnRun } from "./turn-run.ts";
import { turnState, type WaitingPrompt } from "./turn-state.ts";

interface WaitingTurn {
  run: TurnRun;
  prompt: WaitingPrompt;
  /** True when the turn may begin, false when its prompt was taken back. */
  decide: (isAdmitted: boolean) => void;
}

/** The turn that has the browser. The others wait for it, in their order. */
let current: TurnRun | null = null;
let waiting: readonly WaitingTurn[] = [];

/** Finishes when the turn may begin; false when its prompt was taken back before. */
export function takeTurn(run: TurnRun): Promise<boolean> {
  if (!current) {
    begin(run);
    return Promise.resolve(true);
  }
  const { sessionId, request: text, attachments, options } = run;
  return new Promise((decide) => {
    setWaiting([...waiting, { run, decide, prompt: { id: createId("wait"), sessionId, text, attachments, options } }]);
  });
}

/** A turn that was stopped has given up its place already. */
export function leaveTurn(run: TurnRun): void {
  if (current !== run) return;
  const [next, ...others] = waiting;
  if (!next) return begin(null);
  setWaiting(others);
  begin(next.run);
  next.decide(true);
}

export function getRunningTurn(): TurnRun | null {
  return current;
}

/** Ends the running turn, and takes back what waits for it. */
export function stopTurn(): void {
  current?.stop();
  // Each goes in front of those that are there already.
  for (const { prompt } of waiting.toReversed()) takeBackPrompt(prompt.id);
  begin(null);
}

/** Ends one turn, or takes it out of the queue, and leaves the others. */
export function endTurn(run: TurnRun): void {
  const turn = waiting.find((other) => other.run === run);
  if (turn) return takeBackPrompt(turn.prompt.id);
  run.stop();
  leaveTurn(run);
}

/** The owner gets his text back, to change it or to send it again. */
export function takeBackPrompt(id: string): void {
  const turn = waiting.find(({ prompt }) => prompt.id === id);
  if (!turn) return;
  setWaiting(waiting.filter((other) => other !== turn));
  // What came from another device goes back there.
  if (turn.run.isOwnersPrompt && !turn.run.options.isRemoteIncoming) returnToComposer([{ ...turn.prompt, ...turn.prompt.options.composed }]);
  turn.decide(false);
}

function begin(run: TurnRun | null): void {
  const before = current;
  current = run;
  setTaskAtWork(null);
  // The studio turns to the chat's project with it.
  chatStore.setBusy(run?.sessionId ?? null);
  setTaskAtWork(run?.task ?? null);
  if (run) traceTask(run);
  else if (before) forgetInflightTask(before.sessionId);
}

function setWaiting(turns: readonly WaitingTurn[]): void {
  waiting = turns;
  turnState.patch({ waitingPrompts: turns.map(({ prompt }) => prompt) });
}
