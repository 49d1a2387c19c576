import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { findService, findServiceCall, type WantedCall } from "#connectors/official-api/find-service-call.ts";
import { actionText, parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";

export type ServiceCall = WantedCall & { payload: Readonly<Record<string, unknown>> };

/** What a step wants of a connected service; null for steps that want nothing of one. */
export function serviceCallIn(action: AgentAction): ServiceCall | null {
  if (action.tool !== "call_official_api") return null;
  const { payload } = action;
  return {
    provider: actionText(action, "provider"), action: actionText(action, "action"), endpoint: actionText(action, "endpoint"), query: actionText(action, "query", "text"),
    payload: typeof payload === "object" && payload !== null && !Array.isArray(payload) ? { ...payload } : {},
  };
}

/** Where a step only reads from a service, and all that it tells there. By the call as the studio knows it, not by what the model says of it. */
export function readingOfService(action: AgentAction): { address: string; told: string } | null {
  const call = serviceCallIn(action);
  const service = call && findService(call);
  const endpoint = service && findServiceCall(service, call);
  // Some services also cancel and delete by GET.
  if (!endpoint || endpoint.mutating || soundsLikeDeed(endpoint.baseUrl + endpoint.pathTemplate, endpoint.id.replaceAll("_", " "))) return null;
  return { address: endpoint.baseUrl, told: `${call.query ?? ""} ${Object.values(call.payload).map(parameterText).join(" ")}` };
}
