import { isBuildApprovalPhrase } from "#common/guards/prompts/build-approval.ts";
import { extractAgentActions, isActionCutOff } from "#conversation/protocol/action-parser.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";

/** Fields that stand for the owner's own decision: no model may set them. */
const ownersFields = ["explicitlyApproved", "allowSystemExecution", "confirmedByHuman"];

export interface ReplyActions {
  actions: AgentAction[];
  /** The reply broke off within its last action, which is left out. */
  isCutOff: boolean;
}

/** `ownersWords` is the prompt that the reply answers. */
export function actionsInReply(reply: string, ownersWords: string): ReplyActions {
  const isCutOff = isActionCutOff(reply);
  const mayBuild = isBuildApprovalPhrase(ownersWords);
  const actions = extractAgentActions(reply).map((action) => withoutOwnersFields(action, mayBuild));
  return { actions: isCutOff ? actions.slice(0, -1) : actions, isCutOff };
}

function withoutOwnersFields(action: AgentAction, mayBuild: boolean): AgentAction {
  const isAllowed = (name: string) => !ownersFields.includes(name) || (mayBuild && name === "explicitlyApproved");
  return Object.fromEntries(Object.entries(action).filter(([name]) => isAllowed(name))) as AgentAction;
}
