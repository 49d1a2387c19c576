import { siteNamed } from "#common/net/address.ts";
import { isInScope, mentionsDomainScope } from "#conversation/ledger/domain-scope.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { pressesButton } from "../press/press-of-step.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

/** The site that a step goes to although the owner wants it left alone, and the scope by which his ledger knows it. */
export function siteLeftAlone(action: AgentAction, { leftAlone, element, service, currentUrl }: StepFacts): { site: string; scope: string } | null {
  const isSignIn = action.tool === "login" || action.tool === "vault_auto_login";
  // A saved sign-in opens its own site.
  const entry = isSignIn ? actionText(action, "siteName", "query").trim() : "";
  const address = wantedAddress(action) || (isSignIn && !entry ? currentUrl : "");
  const sites = [address, pressesButton(action) ? element.address : "", service?.reading?.address ?? ""].map(siteNamed);
  for (const scope of leftAlone) {
    const site = sites.find((some) => isInScope(some, scope)) ?? (mentionsDomainScope(entry, scope) ? entry : "");
    if (site) return { site, scope };
  }
  return null;
}

/** With his yes, the agent may go on there. */
export function checkLeftAlone(action: AgentAction, facts: StepFacts): Objection | null {
  const found = siteLeftAlone(action, facts);
  return found && { kind: "ask", reason: `You wanted ${found.site} left alone.` };
}
