import { findAnsweredGoal } from "#conversation/session/chat-goal.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import { isOtherWindowReplying } from "#conversation/session/chats-at-work.ts";
import { saidIn } from "#conversation/session/owners-words.ts";
import { getRunningTurn } from "../turn-slot.ts";

/** What the owner sees at work while he writes. What he says of it concerns nothing that begins later. */
export interface WorkInChat {
  goal: string;
  /** Another window does it. */
  isElsewhere: boolean;
  isStillOn: () => boolean;
  /** The message has ended it, and goes on with it as he now wants it. */
  isCutShort?: boolean;
}

export function workIn(chatId: string): WorkInChat | null {
  const running = getRunningTurn();
  if (running?.sessionId === chatId) return { goal: running.goal, isElsewhere: false, isStillOn: () => getRunningTurn() === running };
  return isOtherWindowReplying(chatId) ? replyIn(chatId) : null;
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
