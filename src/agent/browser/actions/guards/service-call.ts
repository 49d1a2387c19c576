import { isRecord } from "#common/is-record.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import type { WantedCall } from "#connectors/official-api/find-service-call.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

export type ServiceCall = WantedCall & { payload: Readonly<Record<string, unknown>> };

/** Some models write what a call needs beside its name, and not into "payload", or as a text. Without it, "delete carts" would mean all. */
export function serviceCallIn(action: AgentAction): ServiceCall {
  const { tool: _, provider: _provider, action: _action, endpoint: _endpoint, query: _query, confirmedByHuman: _yes, payload: written, ...beside } = action;
  const payload = recordIn(written);
  const hasFields = isRecord(payload) && Object.keys(payload).length > 0;
  // What can't be read stays where it was: the call is refused as one that takes no "payload".
  const unread = typeof payload === "string" && payload.trim() !== "" && !saysNothing(payload) && { payload };
  return {
    provider: actionText(action, "provider"), action: actionText(action, "action"), endpoint: actionText(action, "endpoint"), query: actionText(action, "query", "text"),
    payload: withReadParts(hasFields ? payload : { ...beside, ...unread }),
  };
}

function recordIn(value: unknown): unknown {
  const read = typeof value === "string" ? parseJson(value) : undefined;
  return isRecord(read) ? read : value;
}

function withReadParts(payload: Readonly<Record<string, unknown>>): ServiceCall["payload"] {
  return Object.fromEntries(Object.entries(payload).map(([name, value]) => [name, /^(?:path|query)Params$/.test(name) ? recordIn(value) : value]));
}
