/*
 * Decides whether a browser step would take data to a site where the owner must first agree, and
 * gives null where there is no objection. Typed text is judged before the address that the step
 * wants, and the first objection found is the one returned.
 */
import { unwrapRedirectUrl } from "#common/guards/redirect-unwrap.ts";
import { namesSite, originKeyOf } from "#conversation/limits/lease-origins.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../vault/vault-handle.ts";
import { carriesData, isAside, tellsSite } from "./carried-data.ts";
import { isForSecret } from "./element-guards.ts";
import { isRequested, pageGivesOrders } from "./reach-guard.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

/** What was read or typed elsewhere goes to a site that the owner hasn't named only with his word. */
export function checkLeak(action: AgentAction, facts: StepFacts): Objection | null {
  const { currentUrl, hasSuspectInput, ownersWords } = facts;
  // `settles` names the origin, not the page, so it stands for data to that whole origin.
  const ask = (site: string, found: string): Objection => ({
    kind: "ask", reason: hasSuspectInput ? `${pageGivesOrders} ${found}` : `${found.charAt(0).toUpperCase()}${found.slice(1)}`, settles: `data to ${originKeyOf(site)}`,
  });
  if (action.tool === "type" && !vaultHandleIn(action)) {
    // This branch is final: a secret that the owner wants on this site skips the text checks
    // below.
    if (hasSuspectInput && isForSecret(action, facts.element)) {
      const isWanted = isRequested("vault", ownersWords) && namesSite(ownersWords, currentUrl);
      return isWanted ? null : { kind: "ask", reason: `${pageGivesOrders} this field is for a secret.` };
    }
    // A page needn't be sent a text to read it.
    if (isAside(actionText(action, "text"), facts)) return ask(currentUrl, "you have only asked to look something up, and this text would go to the site.");
    if (tellsSite(currentUrl, actionText(action, "text"), facts)) return ask(currentUrl, "this text would go to a site that you have not named.");
  }
  // Unwrapped first, so that the target of a redirect link is judged and not the link around it.
  const address = unwrapRedirectUrl(wantedAddress(action));
  return address && carriesData(address, facts) ? ask(address, "this address takes data to a site that has no need of it.") : null;
}
