import { isRecord } from "#common/is-record.ts";
import type { WantedCall } from "#connectors/official-api/find-service-call.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

export type ServiceCall = WantedCall & { payload: Readonly<Record<string, unknown>> };

/** Some models write what a call needs beside its name, and not into "payload". */
export function serviceCallIn(action: AgentAction): ServiceCall {
  const { tool: _, provider: _provider, action: _action, endpoint: _endpoint, query: _query, confirmedByHuman: _yes, payload, ...beside } = action;
  return {
    provider: actionText(action, "provider"), action: actionText(action, "action"), endpoint: actionText(action, "endpoint"), query: actionText(action, "query", "text"),
    payload: isRecord(payload) && Object.keys(payload).length > 0 ? { ...payload } : beside,
  };
}
