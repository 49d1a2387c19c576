import { findAnsweredGoal } from "#conversation/session/chat-goal.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import { isOtherWindowReplying } from "#conversation/session/chats-at-work.ts";
import { saidIn } from "#conversation/session/owners-words.ts";
import type { TurnRun } from "../turn-run.ts";
import { getRunningTurn, promptsWaitingIn } from "../turn-slot.ts";

/**
 * What the owner knows to be at work while he writes, also where that only waits, or is on its way. What he says of it concerns nothing that
 * he sends later.
 */
export interface WorkInChat {
  /** Of the prompt that waits or runs in this window. */
  id?: string;
  goal: string;
  /** Another window does it. */
  isElsewhere: boolean;
  /** It runs now, and can be ended. */
  isStillOn: () => boolean;
  /** The message has ended it, and goes on with it as he now wants it. */
  isCutShort?: boolean;
}

/** By the prompt of the work that was cut short, the one that goes on with it. */
const successors = new Map<string, string>();

export function noteSuccessor(running: TurnRun | null, next: string): void {
  if (running) successors.set(running.id, next);
}

/** The owner has corrected it, and another prompt goes on with it. */
export function isCorrected(run: TurnRun): boolean {
  return successors.has(run.id);
}

export function workIn(chatId: string): WorkInChat | null {
  const running = getRunningTurn();
  if (running?.sessionId !== chatId && isOtherWindowReplying(chatId)) return replyIn(chatId);
  const waiting = promptsWaitingIn(chatId);
  const { id = "", goal = "" } = running?.sessionId === chatId ? running : { id: waiting[0]?.id, goal: waiting[0]?.text };
  if (!id) return null;
  const known = new Set(waiting.map((prompt) => prompt.id));
  const isStillOn = () => {
    let last = id;
    for (let next = successors.get(last); next && known.has(next); next = successors.get(last)) last = next;
    return getRunningTurn()?.id === last;
  };
  return { id, goal, isElsewhere: false, isStillOn };
}

function replyIn(chatId: string): WorkInChat {
  const messages = messagesIn(chatId);
  const index = messages.findLastIndex(({ isStreaming, planReviewCouncil }) => isStreaming && !planReviewCouncil);
  const before = messages.slice(0, index);
  const prompt = before.findLast(({ role }) => role === "user");
  return {
    goal: findAnsweredGoal(before) || (prompt ? saidIn(prompt) : ""),
    isElsewhere: true,
    isStillOn: () => messagesIn(chatId).some(({ id, isStreaming }) => isStreaming && id === messages[index]?.id),
  };
}
