/*
 * Refuses a step that touches a site in one of the scopes that the owner wants left alone, and
 * tells the agent how to ask him for it. The addresses come from the step itself, its sign-in, the
 * pressed element and the service's reading.
 */
import { siteNamed } from "#common/net/address.ts";
import { isInScope } from "#conversation/ledger/domain-scope.ts";
import { askToUse } from "#conversation/limits/owners-border.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { pressesButton } from "../press/press-of-step.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

/** A site that the owner wants left alone. Mostly the task can be done elsewhere, and nobody has to ask him. */
export function checkLeftAlone(action: AgentAction, { leftAlone, element, service, signInAddress, isOwnersStep }: StepFacts): Objection | null {
  const sites = [wantedAddress(action), signInAddress, pressesButton(action) ? element.address : "", service?.reading?.address ?? ""].map(siteNamed);
  const site = sites.find((some) => leftAlone.some((scope) => isInScope(some, scope)));
  // The owner's own step passes even where a site has matched.
  if (!site || isOwnersStep) return null;
  const summary = `The owner wants ${site} left alone.`;
  return { kind: "refuse", text: `🚫 ${summary} Do it elsewhere. Only if there is no other way, ask him at the end of your answer: "${askToUse(site)}"`, summary };
}
