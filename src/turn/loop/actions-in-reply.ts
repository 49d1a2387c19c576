import { extractAgentActions, isActionCutOff } from "#conversation/protocol/action-parser.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";

/** Fields that stand for the owner's own decision: no model may set them. */
const ownersFields = ["explicitlyApproved", "allowSystemExecution", "confirmedByHuman"];

export interface ReplyActions {
  actions: AgentAction[];
  /** The reply broke off within its last action, which is left out. */
  isCutOff: boolean;
}

export function actionsInReply(reply: string): ReplyActions {
  const isCutOff = isActionCutOff(reply);
  const actions = extractAgentActions(reply).map(withoutOwnersFields);
  return { actions: isCutOff ? actions.slice(0, -1) : actions, isCutOff };
}

function withoutOwnersFields(action: AgentAction): AgentAction {
  return Object.fromEntries(Object.entries(action).filter(([name]) => !ownersFields.includes(name))) as AgentAction;
}
