import { readApprovalAnswer } from "#common/guards/approvals/approval-answer.ts";
import { lastParagraphOf } from "#conversation/ledger/prompt-intents.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import { ownersWordsOf } from "#conversation/session/owners-words.ts";
import { reasonOfMoney } from "./guards/money-guard.ts";
import type { Question, StepFacts } from "./guards/step-guards.ts";

/** By chat, the last card that went without his answer: all that he has seen in it, and its headline. */
const leftQuestions = chatFact({ seen: "", headline: "", text: "" });

function seenIn({ text, sends = "" }: Question, facts: StepFacts): string {
  return JSON.stringify([text, sends, facts.currentUrl, reasonOfMoney(facts)]);
}

export function leaveQuestion(task: TaskFacts, question: Question, facts: StepFacts, headline: string): void {
  leftQuestions.set(task.sessionId, { seen: seenIn(question, facts), headline, text: question.letter || [question.text, question.sends].filter(Boolean).join("\n") });
}

/** All that stood on the card: "leave out the rent, the rest is fine" is about its words. */
export function textOfLeftQuestion(sessionId: string): string {
  return leftQuestions.get(sessionId).text;
}

/** What he reads under the answer to what he has asked about a card. "" where a yes would be to something else. */
export function tellLeftQuestion(sessionId: string, answer: string): string {
  const headline = nameLeftQuestion(sessionId);
  return headline && !asksBack(answer) ? `This still waits for your “yes”: ${escapeOutsideText(headline)}` : "";
}

export function nameLeftQuestion(sessionId: string): string {
  return leftQuestions.get(sessionId).headline.replace(/[.?？؟]+/g, "");
}

function asksBack(answer: string): boolean {
  return /[?？؟]/.test(lastParagraphOf(answer));
}

/**
 * "Who is that?" took the card away. Once that is answered, his yes is for the same step. Not where the answer asks him something in its turn: then
 * nobody knows what he says yes to.
 */
export function answersLeftQuestion({ sessionId, ownersWords }: TaskFacts, question: Question, facts: StepFacts): boolean {
  if (leftQuestions.get(sessionId).seen !== seenIn(question, facts)) return false;
  // It counts once.
  leftQuestions.forget(sessionId);
  const messages = messagesIn(sessionId);
  const [asked, reply, yes] = messages.slice(messages.findLastIndex(({ role }) => role === "user") - 2);
  const isAnswered = asked?.cutsIn === true && reply?.role === "assistant" && !asksBack(reply.content);
  return isAnswered && yes !== undefined && ownersWordsOf(yes) === ownersWords && readApprovalAnswer(ownersWords, question.text, question.deed) === true;
}
