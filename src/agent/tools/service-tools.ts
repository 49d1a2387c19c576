/*
 * Lets the agent ask a connected service through its API and read the events that services have
 * sent. Both handlers stop first if the task was aborted, log what they did and return an outcome
 * with a text. Whatever came from a service goes through asOutsideOutput before it joins that
 * text, while the summaries and warnings around it are passed on as they are.
 */
import { recordsByLine } from "#common/text/records-by-line.ts";
import { answerLines } from "#connectors/official-api/answer-lines.ts";
import { callOfficialApi } from "#connectors/official-api/call-official-api.ts";
import { readWorkspaceWebhookEvents } from "#connectors/official-api/webhooks.ts";
import { serviceCallIn } from "../browser/actions/guards/service-call.ts";
import type { ExtendedTool } from "./extended-tools.ts";
import { asOutsideOutput } from "./outside-output.ts";

/** Asks a connected service, with the owner's key. */
export const callService: ExtendedTool = async (action, { logActivity, isApproved, signal, task }) => {
  const call = serviceCallIn(action);
  signal.throwIfAborted();
  const answer = await callOfficialApi({ ...call, confirmedByHuman: isApproved });
  logActivity(action.tool, answer.summary, answer.ok ? undefined : { status: "failed" });
  // As words of its own site, they may go back there.
  const told = answerLines(answer.data);
  // An answer without data leaves this empty, and the filter below drops it. Where the answer
  // names no address, the provider stands as the source.
  const data = told && asOutsideOutput(told, answer.address ?? call.provider, task, true);
  const instead = answer.fallbackToBrowser ? "Work on its website in the browser instead." : "";
  return { outcome: answer.ok ? "done" : "failed", ...(answer.mayBeDone && { mayBeDone: true }), text: [answer.ok ? answer.summary : `⚠️ ${answer.summary}`, instead, data].filter(Boolean).join("\n") };
};

/** What services have sent for the owner's company since he last looked. */
export const checkWebhooks: ExtendedTool = async (action, { logActivity, signal, task }) => {
  signal.throwIfAborted();
  const { events, error } = await readWorkspaceWebhookEvents(undefined, true);
  // Returned before anything is logged, so the activity log tells only of events that were read.
  if (error) return { outcome: "failed", text: `⚠️ What services have sent can't be read now. ${error}` };
  logActivity(action.tool, `Read ${events.length} events of services`);
  if (events.length === 0) return { outcome: "done", text: "No service has sent anything new." };
  return { outcome: "done", text: asOutsideOutput(recordsByLine(events), "webhooks", task, true) };
};
