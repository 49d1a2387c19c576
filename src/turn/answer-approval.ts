import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { readApprovalAnswer } from "#common/guards/approvals/approval-answer.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import { approvePlan } from "./execute-approved-plan.ts";

/**
 * The owner may answer in words what the approval card asks. False when he says something else. The words don't go into the
 * chat: beside the next prompt, a model would take them for a part of it.
 */
export function answerApproval(text: string): boolean {
  const { pendingApproval } = dockedBrowserAgent.getState();
  const isApproved = pendingApproval && readApprovalAnswer(text, pendingApproval.description);
  if (!pendingApproval || isApproved === null) return false;
  pendingApproval.resolve(isApproved);
  return true;
}

/** Whether `answerApproval` would take it. */
export function answersApproval(text: string): boolean {
  const { pendingApproval } = dockedBrowserAgent.getState();
  return pendingApproval !== null && readApprovalAnswer(text, pendingApproval.description) !== null;
}

/** A yes right beneath a plan that waits means its button. False when the owner says something else, or it isn't clear to what. */
export async function answerPlanGate(sessionId: string, text: string): Promise<boolean> {
  const cards = messagesIn(sessionId).at(-1)?.planArtifacts ?? [];
  const [plan, other] = cards.filter(({ requiresApproval }) => requiresApproval);
  // The plan's title is the model's: no word of it may count as a yes.
  if (!plan || other || readApprovalAnswer(text, "Approve the plan") !== true) return false;
  return (await approvePlan(plan)).ok;
}
