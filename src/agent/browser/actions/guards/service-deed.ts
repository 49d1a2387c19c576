import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { isRecord } from "#common/is-record.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { describeCalls, describeMeaning } from "#connectors/official-api/describe-calls.ts";
import { findServiceCall, plainName } from "#connectors/official-api/find-service-call.ts";
import { isStudiosCall } from "#connectors/official-api/own-calls.ts";
import { checkDisbursementAndSsrfGuard } from "#connectors/official-api/request-guard.ts";
import { parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { AddonEndpoint } from "#knowledge/addons/addon-types.ts";
import { isKnownReading } from "../press/known-readings.ts";
import { openingOf } from "./known-openings.ts";
import { serviceCallIn } from "./service-call.ts";

/** What a step does at a connected service, by the call as the studio knows it, and not by what the model says of it. */
export interface ServiceDeed {
  /** Why it can't do anything; "" where it can. */
  problem: string;
  /** What is sent: the name of a call, which the exchange may have given, can say something else. "" for one that only reads. */
  request: string;
  /** What the service's own document says of the call and its fields, for one that changes something. */
  meaning?: string;
  /** Where it only reads: there, and all that it tells. `unproven`: only its method says so, as others have described the service. */
  reading: { address: string; told: string; unproven?: HeldRequest } | null;
  movesMoney: boolean;
}

/** A number of two digits or a round hundred, as "limit" has it, tells nobody anything. Several in a row can be a code. */
const shortNumber = /^(?:\d{1,2}|[1-9]00)$/;

export function deedAtService(action: AgentAction): ServiceDeed {
  const call = serviceCallIn(action);
  const found = findServiceCall(call);
  if ("problem" in found) {
    const instead = found.isOnWebsite ? " Work on its website in the browser instead." : "";
    return { problem: `⚠️ Nothing was sent. ${found.problem}${instead}`, request: "", reading: null, movesMoney: false };
  }
  const { endpoint, schema } = found;
  const { baseUrl, mutating, method, pathTemplate, id } = endpoint;
  const given = Object.entries(call.payload).flatMap(([name, value]) => (/^(?:path|query)Params$/.test(name) && isRecord(value) ? Object.keys(value) : [name]));
  // "pay" isn't among the calls, and the nearest that reads would tell the service whom and how much.
  const isNamed = plainName(call.action || call.endpoint || id) === plainName(id);
  const [unknown] = mutating || !isNamed ? given.filter((name) => !takesField(endpoint, name)) : [];
  if (unknown) return { problem: `⚠️ Nothing was sent. ${schema.name}'s ${id} takes no "${unknown}". It is: ${describeCalls({ endpointsJson: [endpoint] })}`, request: "", reading: null, movesMoney: false };
  // Some services also cancel and delete by GET.
  const mayChange = mutating || soundsLikeDeed(baseUrl + pathTemplate, id.replaceAll("_", " "));
  const told = [call.query ?? "", ...Object.values(call.payload).map(parameterText)].filter((text) => !shortNumber.test(text.trim())).join(" ");
  if (!mayChange) {
    const asked: HeldRequest = { ...openingOf(`${baseUrl}${pathTemplate}`), cause: "script" };
    const isProven = isStudiosCall(schema.addon_id, endpoint) || isKnownReading(asked, []);
    return { problem: "", request: "", reading: { address: baseUrl, told, ...(!isProven && { unproven: asked }) }, movesMoney: false };
  }
  const movesMoney = checkDisbursementAndSsrfGuard({ ...call, endpoint: `${id} ${pathTemplate}` }).blocked;
  return { problem: "", request: `${method} ${baseUrl}${pathTemplate}`, meaning: describeMeaning(endpoint, given), reading: null, movesMoney };
}

/** One that it doesn't know, a service leaves out: "delete carts" of that customer are then all. */
function takesField({ fields, takesOthers, pathTemplate }: AddonEndpoint, name: string): boolean {
  const known = [...(fields ?? []).map((field) => field.name), ...Array.from(pathTemplate.matchAll(/\{([^{}]+)\}/g), ([, part = ""]) => part)];
  return !fields || takesOthers === true || known.some((one) => plainName(one) === plainName(name));
}
