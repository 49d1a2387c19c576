import { isBuildApprovalPhrase } from "#conversation/intent/build-approval.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";

/** Fields that stand for the owner's own decision: whoever brings an action in, a model may have written it. */
const ownersFields = [
  "explicitlyApproved", "allowSystemExecution", "confirmedByHuman", "isOwnerCommand", "isInbound", "hasPriorExpressConsent",
  "hasWrittenMarketingOptIn",
];

/** Takes out what only the owner can grant, unless he has granted it in his own words. */
export function withoutOwnersFields(action: AgentAction, ownersWords: string): AgentAction {
  if (!ownersFields.some((name) => name in action)) return action;
  const isGranted = (name: string) => name === "explicitlyApproved" && isBuildApprovalPhrase(ownersWords);
  const fields = Object.entries(action).filter(([name]) => !ownersFields.includes(name) || isGranted(name));
  return { ...Object.fromEntries(fields), tool: action.tool };
}
