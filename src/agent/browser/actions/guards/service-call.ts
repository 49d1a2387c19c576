import { isRecord } from "#common/is-record.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import type { WantedCall } from "#connectors/official-api/find-service-call.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

export type ServiceCall = WantedCall & { payload: Readonly<Record<string, unknown>> };

/** Some models write what a call needs beside its name, and not into "payload". */
export function serviceCallIn(action: AgentAction): ServiceCall {
  const { tool: _, provider: _provider, action: _action, endpoint: _endpoint, query: _query, confirmedByHuman: _yes, payload, ...beside } = action;
  // A text that nobody can read stays: without it, "delete the cart of Ann" would be "delete carts".
  const unread = typeof payload === "string" && payload.trim() !== "" && !saysNothing(payload) && { payload };
  return {
    provider: actionText(action, "provider"), action: actionText(action, "action"), endpoint: actionText(action, "endpoint"), query: actionText(action, "query", "text"),
    payload: isRecord(payload) && Object.keys(payload).length > 0 ? { ...payload } : { ...beside, ...unread },
  };
}
