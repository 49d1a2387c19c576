import { factsOfTool } from "#common/tools/all-tools.ts";
import { checkScopeLockUrl } from "#conversation/limits/scope-lock-check.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../../vault/vault-handle.ts";
import { pressOf } from "../press/press-of-step.ts";
import { isFreeAddress } from "./free-address.ts";
import { inPlanMode } from "./plan-mode-refusal.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/**
 * Plan mode changes nothing, wherever the agent is. In a page that can be held, a press may go ahead: of what the page sends for it, only what
 * reads gets out.
 */
export function checkPlanMode(action: AgentAction, facts: StepFacts): Objection | null {
  const { tool } = action;
  if (facts.executionMode !== "plan" || factsOfTool(tool)?.effect === "reads" || facts.service?.reading || mayPress(action, facts)) return null;
  const words = facts.element.button || facts.element.label;
  return { kind: "refuse", text: inPlanMode(words ? `"${tool}" on "${escapeOutsideText(words.slice(0, 80))}" was not run` : `"${tool}" was not run`) };
}

function mayPress(action: AgentAction, facts: StepFacts): boolean {
  const { element, currentUrl, scopeLock, holdsSending } = facts;
  if (pressOf(action) === null && action.tool !== "press_key") return false;
  // Where the owner has drawn a border, it stays inside.
  if (element.isSecretField || vaultHandleIn(action) || !checkScopeLockUrl(currentUrl, scopeLock).allowed) return false;
  return holdsSending || element.use === "unread" || (element.use === "link" && isFreeAddress(element.address, facts, element.button));
}
