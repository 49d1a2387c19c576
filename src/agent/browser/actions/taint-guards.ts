import { findRequest, hasExplicitUserIntent } from "#common/guards/explicit-intent.ts";
import { reachRules } from "#common/guards/reach-rules.ts";
import { unwrapRedirectUrl } from "#common/guards/redirect-unwrap.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import type { Reach } from "#common/tools/tool-facts.ts";
import { namesSite } from "#conversation/limits/lease-origins.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../vault/vault-handle.ts";
import { carriesData, tellsSite } from "./carried-data.ts";
import { isForSecret } from "./element-guards.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

/** What reaches further than a page must be the owner's own wish, above all once words from outside may have led the model here. */
export function checkReach(action: AgentAction, { hasReadOutside, hasSuspectInput, ownersTask, ownersWords }: StepFacts): Objection | null {
  const reach = factsOfTool(action.tool)?.reach ?? (vaultHandleIn(action) ? "vault" : null);
  if (!reach) return null;
  if (hasSuspectInput) return isAskedFor(reach, ownersWords) ? null : { kind: "ask", reason: `${ordersRead} you have not asked for this step yourself.` };
  const { asks } = reachRules[reach];
  const isQuestion = asks === "always" || (asks === "after reading" && hasReadOutside);
  return isQuestion && !isAskedFor(reach, ownersTask) ? { kind: "ask", reason: "You have not asked for this step yourself." } : null;
}

const ordersRead = "A page in this chat tries to give the agent orders, and";

/** Once a page has tried to give orders, nothing that was read or typed elsewhere leaves without the owner's word. */
export function checkTaint(action: AgentAction, facts: StepFacts): Objection | null {
  const found = facts.hasSuspectInput ? findLeak(action, facts) : "";
  return found ? { kind: "ask", reason: `${ordersRead} ${found}` } : null;
}

function findLeak(action: AgentAction, facts: StepFacts): string {
  if (action.tool === "type" && !vaultHandleIn(action)) {
    if (isForSecret(action, facts.element)) {
      const isWanted = isAskedFor("vault", facts.ownersWords) && namesSite(facts.ownersWords, facts.currentUrl);
      return isWanted ? "" : "this field is for a secret.";
    }
    // A page needn't be sent a text to read it.
    if (tellsSite(facts.currentUrl, actionText(action, "text"), facts)) return "this text would go to a site that you have not named.";
  }
  const address = unwrapRedirectUrl(wantedAddress(action));
  return address && carriesData(address, facts) ? "this address takes data to a site that you have not named." : "";
}

function isAskedFor(reach: Reach, ownersWords: string): boolean {
  const matchedPhrase = findRequest(ownersWords, reachRules[reach].requests);
  return hasExplicitUserIntent({ userPrompt: ownersWords, matchedPhrase, hasInjectionTaint: false });
}
