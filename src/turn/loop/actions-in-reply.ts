/*
 * Reads the agent's actions out of a reply's text, with the session of the running turn deciding
 * which values count as outside commands. Of three actions in a reply that broke off within the
 * third, two are returned, and isCutOff tells the caller why.
 */
import { isOutsideCommand } from "#conversation/limits/outside-commands.ts";
import { extractAgentActions, isActionCutOff } from "#conversation/protocol/action-parser.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";

export interface ReplyActions {
  actions: AgentAction[];
  /** The reply broke off within its last action, which is left out. */
  isCutOff: boolean;
}

export function actionsInReply(reply: string): ReplyActions {
  const isCutOff = isActionCutOff(reply);
  const actions = extractAgentActions(reply, false, (value) => isOutsideCommand(getTurnSessionId(), value));
  return { actions: isCutOff ? actions.slice(0, -1) : actions, isCutOff };
}
