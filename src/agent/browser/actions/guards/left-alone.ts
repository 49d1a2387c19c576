import { siteNamed } from "#common/net/address.ts";
import { isInScope } from "#conversation/ledger/domain-scope.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { pressesButton } from "../press/press-of-step.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

/** The site that a step goes to although the owner wants it left alone, and the scope by which his ledger knows it. */
export function siteLeftAlone(action: AgentAction, { leftAlone, element, service, signInAddress }: StepFacts): { site: string; scope: string } | null {
  const sites = [wantedAddress(action), signInAddress, pressesButton(action) ? element.address : "", service?.reading?.address ?? ""].map(siteNamed);
  for (const scope of leftAlone) {
    const site = sites.find((some) => isInScope(some, scope));
    if (site) return { site, scope };
  }
  return null;
}

/** With his yes, the agent may go on there. */
export function checkLeftAlone(action: AgentAction, facts: StepFacts): Objection | null {
  const found = siteLeftAlone(action, facts);
  return found && { kind: "ask", reason: `You wanted ${found.site} left alone.` };
}
