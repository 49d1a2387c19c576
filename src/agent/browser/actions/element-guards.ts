import { checkMandatoryApprovalLock } from "#common/guards/approvals/mandatory-approval-lock.ts";
import { checkMutationVoiceApproval } from "#common/guards/approvals/mutation-approval.ts";
import { isKeySetupGoal } from "#common/guards/prompt-cues.ts";
import { checkRawUrlInSearchBox } from "#common/guards/routing/search-box-guard.ts";
import { checkPlaceholderSecretTyping } from "#common/guards/secrets/secret-typing.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { StepFacts, StepVerdict } from "./step-guards.ts";

/** A button that moves money stays the owner's; one that destroys something waits for his word. */
export function checkPressedButton(action: AgentAction, { targetLabel, ownersWords }: StepFacts): StepVerdict | null {
  if (!pressesButton(action)) return null;
  const label = `${actionText(action, "target")} ${targetLabel}`.trim();
  const lock = checkMandatoryApprovalLock(label);
  if (lock.blocked) return { kind: "refuse", text: `🛑 ${lock.reason}` };
  const mutation = checkMutationVoiceApproval(targetLabel || label, ownersWords);
  return mutation.requiresVoiceApproval ? { kind: "ask", text: mutation.spokenPromptForAoede } : null;
}

export function checkTypedText(action: AgentAction, { currentUrl, targetLabel, ownersWords }: StepFacts): StepVerdict | null {
  if (action.tool !== "type") return null;
  const text = actionText(action, "text");
  const field = `${actionText(action, "target")} ${targetLabel}`;
  const isSecretField = isKeySetupGoal(field) || /password|secret|token/i.test(field);
  const secret = checkPlaceholderSecretTyping(text, isSecretField, ownersWords);
  if (secret.blocked) return { kind: "refuse", text: `🚫 ${secret.reason}` };
  const address = checkRawUrlInSearchBox({ currentUrl, textToType: text, targetLabel: field });
  return address.blocked ? { kind: "refuse", text: `🚫 ${address.reason}` } : null;
}

/** Also Enter in a form, and a text that is sent as soon as it is typed. */
export function pressesButton(action: AgentAction): boolean {
  if (action.tool === "press_key") return /^(?:enter|return|space| )$/i.test(actionText(action, "key", "text", "target"));
  return action.tool === "click" || (action.tool === "type" && Boolean(action.submit));
}
