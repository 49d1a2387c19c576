import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { readApprovalAnswer } from "#common/guards/prompts/approval-answer.ts";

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
