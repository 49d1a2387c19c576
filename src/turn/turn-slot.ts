import { anySignal } from "#common/any-signal.ts";
import { createId } from "#common/ids.ts";
import { isAnswer, onlyAgrees } from "#conversation/ledger/prompt-intents.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import { forgetInflightTask } from "#conversation/session/inflight-task.ts";
import { asksOwner } from "./answers/answers-question.ts";
import { giveBack } from "./give-back.ts";
import { traceTask } from "./loop/task-trace.ts";
import { chatWaitingForDevice } from "./relay/remote-work.ts";
import { isOwnersPrompt, isTypedPrompt } from "./send-chat-options.ts";
import type { TurnRun } from "./turn-run.ts";
import { turnState, type WaitingPrompt } from "./turn-state.ts";

interface WaitingTurn {
  /** Null while it isn't clear yet who answers the prompt. */
  run: TurnRun | null;
  prompt: WaitingPrompt;
  /** Finishes as soon as it is clear. */
  way?: Promise<void>;
  /** The end of its chat as the owner sent it. */
  seen?: string | undefined;
  /** True when the turn may begin, false when its prompt was taken back. */
  decide: (isAdmitted: boolean) => void;
}

/** A prompt of which it isn't clear yet who answers it. */
export interface OpenPrompt {
  id: string;
  /** Aborted when it is taken back. */
  signal: AbortSignal;
  /** Finishes once it is clear who answers what he has sent in the same chat before: "no, to Bob" must not come first. */
  isNext: Promise<unknown>;
  /** Somebody takes it over: from now on it stands in the chat. */
  settle: () => void;
}

/** The turn that has the browser. The others wait for it, in their order. */
let current: TurnRun | null = null;
let waiting: readonly WaitingTurn[] = [];

/** Finding out who answers a prompt may take a model half a minute. Until then it waits in sight, and a stop takes it back. */
export function openPrompt(prompt: Omit<WaitingPrompt, "id">): OpenPrompt {
  const takenBack = new AbortController();
  const id = createId("wait");
  const signal = anySignal(prompt.options.signal, takenBack.signal);
  const isEnded = new Promise<void>((resolve) => signal.addEventListener("abort", () => resolve(), { once: true }));
  const before = ownersPromptsIn(prompt.sessionId).map(({ way }) => way);
  let end = () => {};
  const way = new Promise<void>((resolve) => { end = resolve; });
  const entry: WaitingTurn = { run: null, prompt: { ...prompt, id }, way, decide: () => takenBack.abort() };
  setWaiting([...waiting, entry]);
  return {
    id,
    signal,
    isNext: Promise.race([Promise.all(before), isEnded]),
    settle() {
      end();
      if (waiting.includes(entry)) setWaiting(waiting.filter((other) => other !== entry));
    },
  };
}

/** Finishes when the turn may begin; false when its prompt was taken back before. */
export function takeTurn(run: TurnRun): Promise<boolean> {
  if (!current) {
    begin(run);
    return Promise.resolve(true);
  }
  const { id, sessionId, request: text, attachments, options } = run;
  return new Promise((decide) => {
    setWaiting([...waiting, { run, decide, seen: endOfChat(sessionId), prompt: { id, sessionId, text, attachments, options } }]);
  });
}

/** A turn that was stopped has given up its place already. */
export function leaveTurn(run: TurnRun): void {
  if (current !== run) return;
  for (const { prompt } of waiting.filter(answersUnseenQuestion).toReversed()) takeBackPrompt(prompt.id);
  if (!beginNext()) begin(null);
}

/** False where no turn waits for its place. */
export function beginNext(): boolean {
  const next = waiting.find((turn) => turn.run);
  if (!next) return false;
  setWaiting(waiting.filter((other) => other !== next));
  begin(next.run);
  next.decide(true);
  return true;
}

function endOfChat(sessionId: string): string | undefined {
  return messagesIn(sessionId).at(-1)?.content;
}

/** "Ok, thanks" is no yes to what he was asked after he had sent it. He gets it back, and may send it for that. */
function answersUnseenQuestion({ run, seen }: WaitingTurn): boolean {
  const last = run && isTypedPrompt(run.options) ? messagesIn(run.sessionId).at(-1) : undefined;
  if (!run || !last || last.content === seen || !asksOwner(last)) return false;
  return onlyAgrees(run.ownersWords) || isAnswer(run.ownersWords);
}

/** "" where it doesn't wait, or no longer. */
export function waitingIdOf(run: TurnRun): string {
  return waiting.find((turn) => turn.run === run)?.prompt.id ?? "";
}

/** On their way or waiting for their turn, in their order. What a coding program has sent isn't the owner's. */
function ownersPromptsIn(sessionId: string): WaitingTurn[] {
  return waiting.filter(({ prompt }) => prompt.sessionId === sessionId && isOwnersPrompt(prompt.options));
}

export function promptsWaitingIn(sessionId: string): WaitingPrompt[] {
  return ownersPromptsIn(sessionId).map(({ prompt }) => prompt);
}

/** Those whose place is clear, in their order. */
export function turnsWaitingIn(sessionId: string): TurnRun[] {
  return waiting.flatMap(({ run }) => (run?.sessionId === sessionId ? [run] : []));
}

export function getRunningTurn(): TurnRun | null {
  return current;
}

/** Ends the running turn, and takes back what waits for it. With a chat, the others' prompts wait on, until `beginNext`. */
export function stopTurn(inChat = ""): void {
  current?.stop();
  // Each goes in front of those that are there already.
  for (const { prompt } of waiting.toReversed()) if (!inChat || prompt.sessionId === inChat) takeBackPrompt(prompt.id);
  begin(null);
}

/**
 * Ends the running turn, and lets this prompt have its place before all others. Until it is clear who answers the prompt, that turn keeps its
 * place for it, and only stops working.
 */
export function passTurnTo(promptId: string): void {
  const next = waiting.find(({ prompt }) => prompt.id === promptId);
  // He sends it once more, with all that stands in its chat by now.
  if (next) next.seen = endOfChat(next.prompt.sessionId);
  setWaiting(waiting.toSorted((one, other) => Number(other === next) - Number(one === next)));
  if (next && !next.run) current?.stop();
  else if (current) endTurn(current);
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
  const { options } = turn.prompt;
  if (isOwnersPrompt(options) && !options.isRemoteIncoming) giveBack(turn.prompt);
  turn.decide(false);
}

function begin(run: TurnRun | null): void {
  const before = current;
  current = run;
  setTaskAtWork(null);
  // The studio turns to the chat's project with it.
  chatStore.setBusy(run?.sessionId ?? chatWaitingForDevice());
  setTaskAtWork(run?.task ?? null);
  if (run) traceTask(run);
  else if (before) forgetInflightTask(before.sessionId);
}

function setWaiting(turns: readonly WaitingTurn[]): void {
  waiting = turns;
  turnState.patch({ waitingPrompts: turns.map(({ prompt }) => prompt) });
}
