import { chatStore } from "#conversation/session/chat-store.ts";
import { waitedForYes } from "../context/previous-steps.ts";
import type { TurnRun } from "../turn-run.ts";

/** The reply above that says "Not done: …. If you still want it, say so." */
function findReply({ history }: TurnRun) {
  const reply = history.findLast(({ leftUndone }) => leftUndone);
  return reply && { ...reply, step: (reply.executedActions?.at(-1) ?? "").replace(` (${waitedForYes})`, "") };
}

/** While the owner's next message goes on with that, it isn't true yet. */
export function takeOffLeftUndone(run: TurnRun): void {
  const reply = run.atWork?.isCutShort ? findReply(run) : undefined;
  if (reply) chatStore.patchMessage(run.sessionId, reply.id, { leftUndone: undefined });
}

/** He may only have asked about it, and say yes later. */
export function settleLeftUndone(run: TurnRun): void {
  const reply = findReply(run);
  if (!reply) return;
  const isSettled = run.stepLog.includes(reply.step) || (run.atWork?.isCutShort && run.hasDone);
  chatStore.patchMessage(run.sessionId, reply.id, { leftUndone: isSettled ? undefined : reply.leftUndone });
}
