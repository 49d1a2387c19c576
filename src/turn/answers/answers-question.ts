import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { readApprovalAnswer } from "#common/guards/approvals/approval-answer.ts";
import { isAgreement } from "#common/guards/owner/owners-speech.ts";
import { isStopCommand } from "#common/prompts/stop-command.ts";
import { stripThinkBlocks } from "#common/text/tagged-blocks.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

/** "Okay", "the second one" */
const mostWords = 3;
const question = /[?？](?=\W*(?:\s|$))/;

/** Whether a message waits for the owner's answer: by a question, or a plan that he is to approve. */
export function asksOwner({ role, content, planArtifacts = [] }: Pick<ChatMessage, "role" | "content" | "planArtifacts">): boolean {
  return role === "assistant" && (question.test(stripThinkBlocks(content)) || planArtifacts.some(({ requiresApproval }) => requiresApproval));
}

/** Whether the work waits for him: for his yes, or until he gives the browser back. */
export function isWaitingForOwner(): boolean {
  const { controlMode, pendingApproval } = dockedBrowserAgent.getState();
  return controlMode === "user" || pendingApproval !== null;
}

/** Whether the owner's words answer what the approval card asks. */
export function answersApproval(text: string): boolean {
  const { pendingApproval } = dockedBrowserAgent.getState();
  return pendingApproval !== null && readApprovalAnswer(text, pendingApproval.description, pendingApproval.card.headline) !== null;
}

/** "OK, cancel it" beside a card that asks whether to cancel the table. "Cancel it" alone may be meant for the task. */
export function agreesToCard(text: string): boolean {
  const { pendingApproval } = dockedBrowserAgent.getState();
  const [before = ""] = text.split(/\b(?:abort|cancel|halt|kill|quit|stop)\b/i, 1);
  return pendingApproval !== null && [before, text].every((words) => readApprovalAnswer(words, pendingApproval.description, pendingApproval.card.headline) === true);
}

/** Whether they would answer a card that has come up since he began to speak: they were meant for something else. */
export function answersUnseenApproval(text: string, begunAt: number): boolean {
  const { pendingApproval } = dockedBrowserAgent.getState();
  return pendingApproval !== null && pendingApproval.shownAt > begunAt && answersApproval(text);
}

/** Whether so few words would answer what the owner is asked at the moment. "Stop" never has to wait for that. */
export function answersOpenQuestion(sessionId: string, text: string): boolean {
  if (isStopCommand(text) && !agreesToCard(text)) return false;
  if (answersApproval(text)) return true;
  const last = messagesIn(sessionId).at(-1);
  return last !== undefined && asksOwner(last) && (isAgreement(text) || wordsIn(text).length <= mostWords);
}
