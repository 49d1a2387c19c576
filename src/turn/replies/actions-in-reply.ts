import { withUsualNames } from "#agent/browser/actions/usual-names.ts";
import { isRecord } from "#common/is-record.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { ownNameOfTool } from "#common/tools/names-elsewhere.ts";
import { isOutsideCommand } from "#conversation/limits/outside-commands.ts";
import { extractAgentActions, isActionCutOff, isActionUnreadable, showsOwnAction } from "#conversation/protocol/action-parser.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { holdsParameters } from "#conversation/protocol/function-call.ts";
import { getOwnersTask, getTurnSessionId } from "#conversation/session/session-prompts.ts";

export interface ReplyActions {
  actions: AgentAction[];
  /** Why the action behind them was not run; "" when nothing is amiss. */
  fault: string;
}

const cutOff = "[⚠️ SYSTEM]: Your reply broke off inside an action, so it was not run. Send the whole action again. What is too long for one reply you send in parts: of a file first the beginning, then an edit for each further part.";
const unreadable = '[⚠️ SYSTEM]: An action in your reply could not be read, so neither it nor what followed it was run. Send it again as one JSON object in double quotes, those within a text as \\": <vyra_action>{"tool":"navigate","url":"https://example.com"}</vyra_action>';

/** "package.json" is only a file. */
const wantedJson = /(?<![.\w])json(?!\w)/i;

export function actionsInReply(reply: string): ReplyActions {
  const isCutOff = isActionCutOff(reply);
  const actions = extractAgentActions(reply, false, isOnlyShown).map(withUsualNames);
  return {
    actions: isCutOff ? actions.slice(0, -1) : actions,
    fault: isCutOff ? cutOff : isActionUnreadable(reply) ? unreadable : "",
  };
}

/** Whether the model may have meant an action that it only shows. */
export function mayHaveMeantAction(reply: string): boolean {
  const { actions } = actionsInReply(reply);
  return actions.length === 0 && (showsOwnAction(reply, isFromOutside) || extractAgentActions(reply, false, isFromOutside).length > 0);
}

/** Whether JSON without an action tag is there for the owner to read: it stands so in a text from outside, or he has asked for some. */
export function isOnlyShown(value: unknown): boolean {
  return isFromOutside(value) || (wantedJson.test(getOwnersTask(getTurnSessionId())) && !isCall(value));
}

function isFromOutside(value: unknown): boolean {
  return isOutsideCommand(getTurnSessionId(), value);
}

/** In the form in which the studio's tools are called, or other programs' tools. */
function isCall(value: unknown): boolean {
  if (Array.isArray(value)) return value.every(isCall);
  return isRecord(value) && (holdsParameters(value) || (typeof value.tool === "string" && factsOfTool(ownNameOfTool(value.tool)) !== undefined));
}
