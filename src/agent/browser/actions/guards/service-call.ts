import { findServiceCall, type WantedCall } from "#connectors/official-api/find-service-call.ts";
import { checkDisbursementAndSsrfGuard } from "#connectors/official-api/request-guard.ts";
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

/** Why such a step can't do anything, so that nobody is asked about it; "" where it can. */
export function problemOfService(action: AgentAction): string {
  const call = serviceCallIn(action);
  const found = call && findServiceCall(call);
  if (!found || !("problem" in found)) return "";
  return `⚠️ Nothing was sent. ${found.problem}${found.isOnWebsite ? " Work on its website in the browser instead." : ""}`;
}

/** A number of two digits, as "limit" has it, tells nobody anything. */
const shortNumber = /(?<![\p{L}\p{N}])\d{1,2}(?![\p{L}\p{N}])/gu;

/** Where a step only reads from a service, and all that it tells there. By the call as the studio knows it, not by what the model says of it. */
export function readingOfService(action: AgentAction): { address: string; told: string } | null {
  const call = serviceCallIn(action);
  const found = call && findServiceCall(call);
  if (!found || "problem" in found || found.endpoint.mutating) return null;
  return { address: found.endpoint.baseUrl, told: [call.query ?? "", ...Object.values(call.payload).map(parameterText)].join(" ").replace(shortNumber, "") };
}

export function movesMoneyAtService(action: AgentAction): boolean {
  const call = serviceCallIn(action);
  return call !== null && readingOfService(action) === null && checkDisbursementAndSsrfGuard(call).blocked;
}
