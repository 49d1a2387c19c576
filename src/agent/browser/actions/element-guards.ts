import { checkMandatoryApprovalLock } from "#common/guards/approvals/mandatory-approval-lock.ts";
import { checkMutationVoiceApproval } from "#common/guards/approvals/mutation-approval.ts";
import { isKeySetupGoal } from "#common/guards/prompt-cues.ts";
import { checkRawUrlInSearchBox } from "#common/guards/routing/search-box-guard.ts";
import { checkAccountMismatchMutation } from "#common/guards/run/account-checks.ts";
import { checkPlaceholderSecretTyping } from "#common/guards/secrets/secret-typing.ts";
import { hostOf, parseAddress } from "#common/net/address.ts";
import { isOriginCoveredByLease } from "#conversation/limits/full-auto-lease.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../vault/vault-handle.ts";
import type { Press } from "./read-pressed.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/** A button that moves money stays the owner's, and so does every change under an account that isn't the one meant. */
export function checkPressedButton(action: AgentAction, { currentUrl, element, tab }: StepFacts): Objection | null {
  if (!pressesButton(action)) return null;
  const lock = checkMandatoryApprovalLock(element.button);
  if (lock.blocked) return { kind: "refuse", text: `🛑 ${lock.reason}` };
  const account = checkAccountMismatchMutation({
    accountStatus: tab?.accountMatchStatus,
    currentUrl,
    targetLabel: element.button,
    expectedEmail: tab?.expectedAccount,
    detectedEmail: tab?.signedInAccount,
    matchedWrongCompany: tab?.matchedWrongCompany,
  });
  return account.blocked ? { kind: "refuse", text: account.reason } : null;
}

/** A button that destroys something waits for the owner's word. */
export function checkMutation(action: AgentAction, { element, ownersWords }: StepFacts): Objection | null {
  if (!pressesButton(action)) return null;
  const mutation = checkMutationVoiceApproval(element.button, ownersWords);
  return mutation.requiresVoiceApproval ? { kind: "ask", spoken: mutation.spokenPromptForAoede } : null;
}

export function checkTypedText(action: AgentAction, { currentUrl, element, ownersWords }: StepFacts): Objection | null {
  if (action.tool !== "type") return null;
  const text = actionText(action, "text");
  const field = `${actionText(action, "target")} ${element.label}`;
  const isSecretField = element.isSecretField || isKeySetupGoal(field) || /password|secret|token/i.test(field);
  const secret = checkPlaceholderSecretTyping(text, isSecretField, ownersWords);
  if (secret.blocked) return { kind: "refuse", text: `🚫 ${secret.reason}` };
  const address = checkRawUrlInSearchBox({ currentUrl, textToType: text, targetLabel: field });
  return address.blocked ? { kind: "refuse", text: `🚫 ${address.reason}` } : null;
}

const actingTools = new Set(["click", "type", "select", "press_key", "login", "vault_auto_login"]);

/** In full auto, the agent asks wherever the owner has not set it free. */
export function checkLease({ tool }: AgentAction, { lease, currentUrl }: StepFacts): Objection | null {
  if (!lease || !actingTools.has(tool) || isOriginCoveredByLease(currentUrl, lease)) return null;
  const address = parseAddress(currentUrl);
  return { kind: "ask", reason: `${(address && hostOf(address)) || "This page"} is not among the sites where the agent may act freely.` };
}

export function checkSafeMode(action: AgentAction, { safeMode }: StepFacts): Objection | null {
  // For a secret of the vault, the owner is asked with the name of the entry.
  if (!safeMode || !actingTools.has(action.tool) || vaultHandleIn(action)) return null;
  // Other keys only move about.
  if (action.tool === "press_key" && !pressesButton(action)) return null;
  return { kind: "ask" };
}

/** Also Enter in a form, a text that is sent as soon as it is typed, and an entry of a menu. */
export function pressesButton(action: AgentAction): boolean {
  const press = pressOf(action);
  return press !== null && press !== "fill";
}

/** Null for a step that acts on no element. */
export function pressOf(action: AgentAction): Press | null {
  switch (action.tool) {
    case "click":
      return "click";
    case "type":
      return action.submit ? "submit" : "fill";
    case "select":
      return "choose";
    case "press_key": {
      const key = actionText(action, "key", "text", "target") || String(action.key ?? "");
      if (/^\s*(?:enter|return)\s*$/i.test(key)) return "enter";
      return key === " " || /^\s*space\s*$/i.test(key) ? "space" : null;
    }
    default:
      return null;
  }
}
