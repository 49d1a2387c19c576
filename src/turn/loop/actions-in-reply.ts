import { extractAgentActions, isActionCutOff } from "#conversation/protocol/action-parser.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";

export interface ReplyActions {
  actions: AgentAction[];
  /** The reply broke off within its last action, which is left out. */
  isCutOff: boolean;
}

export function actionsInReply(reply: string): ReplyActions {
  const isCutOff = isActionCutOff(reply);
  const actions = extractAgentActions(reply);
  return { actions: isCutOff ? actions.slice(0, -1) : actions, isCutOff };
}
