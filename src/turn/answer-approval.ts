import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { readApprovalAnswer } from "#common/guards/approvals/approval-answer.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { approvedScope, isBuildApprovalPhrase } from "#conversation/intent/build-approval.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import { asksOwner } from "./answers-question.ts";
import { approvePlan } from "./execute-approved-plan.ts";
import { isOtherWindowsStep } from "./share-approvals.ts";

/** Nobody has read a card or a plan that came up while he pressed Enter. */
const glanceMs = 1000;

/**
 * The owner may answer in words what the approval card asks. False when he says something else, or answers what he is asked in
 * that chat, where another task than the card's is talked of. The words don't go into the chat: beside the next prompt, a
 * model would take them for a part of it.
 */
export function answerApproval(sessionId: string, text: string): boolean {
  const { pendingApproval } = dockedBrowserAgent.getState();
  const isApproved = pendingApproval && readApprovalAnswer(text, pendingApproval.description);
  if (!pendingApproval || isApproved === null || Date.now() - pendingApproval.shownAt < glanceMs) return false;
  const last = messagesIn(sessionId).at(-1);
  const isOfChat = getTaskAtWork()?.sessionId === sessionId || isOtherWindowsStep(pendingApproval.action);
  if (last && asksOwner(last) && !isOfChat) return false;
  pendingApproval.resolve(isApproved);
  return true;
}

/** A yes right beneath a plan that waits means its button. False when the owner says something else, or it isn't clear to what. */
export async function answerPlanGate(sessionId: string, text: string): Promise<boolean> {
  const cards = messagesIn(sessionId).at(-1)?.planArtifacts ?? [];
  const [plan, other] = cards.filter(({ requiresApproval }) => requiresApproval);
  // What the studio sends for an inspected app isn't about the plan.
  const saysBuild = isBuildApprovalPhrase(text) && !approvedScope.test(text);
  // The plan's title is the model's: no word of it may count as a yes.
  const isApproved = saysBuild || readApprovalAnswer(text, 'Approve "start plan · begin · execute · go"') === true;
  if (!plan || other || !isApproved || Date.now() - plan.updatedAt < glanceMs) return false;
  return (await approvePlan(plan)).ok;
}
