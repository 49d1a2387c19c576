import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { readApprovalAnswer } from "#common/guards/approvals/approval-answer.ts";
import { isAgreement } from "#common/guards/owner/owners-speech.ts";
import { isStopCommand } from "#common/prompts/prompt-cues.ts";
import { stripThinkBlocks } from "#common/text/tagged-blocks.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";

/** "Okay", "the second one" */
const mostWords = 3;
const question = /[?？](?=\W*(?:\s|$))/;

/** Whether so few words would answer what the owner is asked at the moment. "Stop" never has to wait for that. */
export function answersOpenQuestion(sessionId: string, text: string): boolean {
  if (isStopCommand(text)) return false;
  const { pendingApproval } = dockedBrowserAgent.getState();
  if (pendingApproval && readApprovalAnswer(text, pendingApproval.description) !== null) return true;
  const last = messagesIn(sessionId).at(-1);
  const isAsked = last?.role === "assistant" && (question.test(stripThinkBlocks(last.content)) || last.planArtifacts?.some(({ requiresApproval }) => requiresApproval));
  return Boolean(isAsked) && (isAgreement(text) || wordsIn(text).length <= mostWords);
}
