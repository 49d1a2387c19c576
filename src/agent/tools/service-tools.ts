import { callOfficialApi } from "#connectors/official-api/call-official-api.ts";
import { officialApiService } from "#connectors/official-api/official-api-service.ts";
import { parameterText } from "#conversation/protocol/agent-action.ts";
import { serviceCallIn } from "../browser/actions/guards/service-call.ts";
import type { ExtendedTool } from "./extended-tools.ts";
import { asOutsideOutput } from "./outside-output.ts";

/** Asks a connected service, with the owner's key. */
export const callService: ExtendedTool = async (action, { logActivity, askOwner, signal, task }) => {
  const call = serviceCallIn(action);
  if (!call?.provider) return { outcome: "failed", text: '⚠️ call_official_api needs "provider", the id of a connected service.' };
  signal.throwIfAborted();
  let answer = await callOfficialApi(call);
  if (answer.requiresHumanConfirmation) {
    const wanted = [call.action || call.endpoint || call.query, ...Object.entries(call.payload).map(([name, value]) => `${name}: ${parameterText(value)}`)];
    if (!(await askOwner(`${call.provider} would move money:\n${wanted.filter(Boolean).join("\n")}`))) return { outcome: "failed", text: "The owner said no. Nothing was sent." };
    signal.throwIfAborted();
    answer = await callOfficialApi({ ...call, confirmedByHuman: true });
  }
  logActivity(action.tool, answer.summary, answer.ok ? undefined : { status: "failed" });
  const data = answer.data === undefined ? "" : asOutsideOutput(JSON.stringify(answer.data, null, 1), call.provider, task, true);
  const instead = answer.fallbackToBrowser ? "Work on its website in the browser instead." : "";
  return { outcome: answer.ok ? "done" : "failed", text: [answer.ok ? answer.summary : `⚠️ ${answer.summary}`, instead, data].filter(Boolean).join("\n") };
};

/** What services have sent for the owner's company since he last looked. */
export const checkWebhooks: ExtendedTool = async (action, { logActivity, signal, task }) => {
  signal.throwIfAborted();
  const events = await officialApiService.pollWorkspaceWebhookEvents(undefined, true);
  logActivity(action.tool, `Read ${events.length} events of services`);
  if (events.length === 0) return { outcome: "done", text: "No service has sent anything new." };
  return { outcome: "done", text: asOutsideOutput(JSON.stringify(events, null, 1), "webhooks", task, true) };
};
