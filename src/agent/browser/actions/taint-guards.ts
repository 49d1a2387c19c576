import { findRequest, hasExplicitUserIntent } from "#common/guards/explicit-intent.ts";
import { unwrapRedirectUrl } from "#common/guards/redirect-unwrap.ts";
import { namesSite } from "#conversation/limits/lease-origins.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../vault/vault-handle.ts";
import { carriesData, tellsSite } from "./carried-data.ts";
import { isForSecret } from "./element-guards.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { riskOf } from "./tool-risks.ts";
import { wantedAddress } from "./wanted-address.ts";

/** Once a page has tried to give orders, whatever could serve them must be the owner's own wish. */
export function checkTaint(action: AgentAction, facts: StepFacts): Objection | null {
  const found = facts.hasSuspectInput ? findUnwanted(action, facts) : "";
  return found ? { kind: "ask", reason: `A page in this chat tries to give the agent orders, and ${found}` } : null;
}

function findUnwanted(action: AgentAction, facts: StepFacts): string {
  const isSavedSecret = vaultHandleIn(action) !== "";
  const tool = isSavedSecret ? "get_vault_secret" : action.tool;
  if (riskOf(tool) && !isAskedFor(tool, facts)) return "you have not asked for this step yourself.";
  if (action.tool === "type" && !isSavedSecret) {
    if (isForSecret(action, facts.element)) {
      const isWanted = isAskedFor("login", facts) && namesSite(facts.ownersWords, facts.currentUrl);
      return isWanted ? "" : "this field is for a secret.";
    }
    // A page needn't be sent a text to read it.
    if (tellsSite(facts.currentUrl, actionText(action, "text"), facts)) return "this text would go to a site that you have not named.";
  }
  const address = unwrapRedirectUrl(wantedAddress(action));
  return address && carriesData(address, facts) ? "this address takes data to a site that you have not named." : "";
}

function isAskedFor(tool: string, { ownersWords }: StepFacts): boolean {
  const matchedPhrase = findRequest(ownersWords, riskOf(tool)?.requests ?? []);
  return hasExplicitUserIntent({ userPrompt: ownersWords, matchedPhrase, hasInjectionTaint: false });
}
