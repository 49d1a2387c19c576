import { readApprovalAnswer } from "#common/guards/approvals/approval-answer.ts";
import { lastParagraphOf } from "#conversation/ledger/prompt-intents.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import { ownersWordsOf } from "#conversation/session/owners-words.ts";
import { reasonOfMoney } from "./guards/money-guard.ts";
import type { Question, StepFacts } from "./guards/step-guards.ts";

/** By chat, the last card that went without his answer, as all that he has seen in it. */
const leftQuestions = chatFact("");

function seenIn({ text, sends = "" }: Question, facts: StepFacts): string {
  return JSON.stringify([text, sends, facts.currentUrl, reasonOfMoney(facts)]);
}

export function leaveQuestion(task: TaskFacts, question: Question, facts: StepFacts): void {
  leftQuestions.set(task.sessionId, seenIn(question, facts));
}

/**
 * "Who is that?" took the card away. Once that is answered, his yes is for the same step. Not where the answer asks him something in its turn: then
 * nobody knows what he says yes to.
 */
export function answersLeftQuestion({ sessionId, ownersWords }: TaskFacts, question: Question, facts: StepFacts): boolean {
  if (leftQuestions.get(sessionId) !== seenIn(question, facts)) return false;
  // It counts once.
  leftQuestions.forget(sessionId);
  const messages = messagesIn(sessionId);
  const [asked, reply, yes] = messages.slice(messages.findLastIndex(({ role }) => role === "user") - 2);
  const isAnswered = asked?.cutsIn === true && reply?.role === "assistant" && !/[?？؟]/.test(lastParagraphOf(reply.content));
  return isAnswered && yes !== undefined && ownersWordsOf(yes) === ownersWords && readApprovalAnswer(ownersWords, question.text, question.deed) === true;
}
