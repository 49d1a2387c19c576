import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { isRecord } from "#common/is-record.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { nameToken } from "#common/text/name-token.ts";
import { describeCalls, describeMeaning } from "#connectors/official-api/describe-calls.ts";
import { findServiceCall } from "#connectors/official-api/find-service-call.ts";
import { isStudiosCall } from "#connectors/official-api/own-calls.ts";
import { checkDisbursementAndSsrfGuard } from "#connectors/official-api/request-guard.ts";
import { parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { AddonEndpoint, AddonSchema, OtherCall } from "#knowledge/addons/addon-types.ts";
import { isKnownReading } from "../press/known-readings.ts";
import { openingOf } from "./known-openings.ts";
import { serviceCallIn, type ServiceCall } from "./service-call.ts";

/** What a step does at a connected service, by the call as the studio knows it, and not by what the model says of it. */
export interface ServiceDeed {
  /** Why it can't do anything; "" where it can. */
  problem: string;
  /** What is sent: the name of a call, which the exchange may have given, can say something else. "" for one that only reads. */
  request: string;
  /** What the service's own document says of the call and its fields, unless the studio knows it as a mere reading. */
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
  const isNamed = nameToken(call.action || call.endpoint || id) === nameToken(id);
  const [unknown] = mutating || !isNamed ? given.filter((name) => !takesField(endpoint, name)) : [];
  if (unknown) return { problem: `⚠️ Nothing was sent. ${schema.name}'s ${id} takes no "${unknown}". It is: ${describeCalls({ endpointsJson: [endpoint] })}`, request: "", reading: null, movesMoney: false };
  const other = callInItsPlace(endpoint, schema, call.payload);
  if (other) return { problem: `⚠️ Nothing was sent. With that value, this is another call: ${other}`, request: "", reading: null, movesMoney: false };
  // Some services also cancel and delete by GET.
  const mayChange = mutating || soundsLikeDeed(baseUrl + pathTemplate, id.replaceAll("_", " "));
  const told = [call.query ?? "", ...Object.values(call.payload).map(parameterText)].filter((text) => !shortNumber.test(text.trim())).join(" ");
  if (!mayChange) {
    // With "copy_to", the same call may be a letter.
    const fields = given.filter((name) => !pathTemplate.includes(`{${name}}`)).toSorted().join("&");
    const asked: HeldRequest = { ...openingOf(`${baseUrl}${pathTemplate}${fields && `?${fields}`}`), cause: "script" };
    const isProven = isStudiosCall(schema.addon_id, endpoint) || isKnownReading(asked, []);
    const unproven = !isProven && { unproven: asked };
    return { problem: "", request: "", ...(unproven && { meaning: describeMeaning(endpoint, given) }), reading: { address: baseUrl, told, ...unproven }, movesMoney: false };
  }
  const movesMoney = checkDisbursementAndSsrfGuard({ ...call, endpoint: `${id} ${pathTemplate}` }).blocked;
  return { problem: "", request: `${method} ${baseUrl}${pathTemplate}`, meaning: [describeMeaning(endpoint, given), ...meaningsWithin(call.payload, schema)].join("\n"), reading: null, movesMoney };
}

/** A draft may be called "all": to delete "/drafts/{id}" would then delete all drafts. "" where no other call has that address. */
function callInItsPlace({ method, pathTemplate }: AddonEndpoint, schema: AddonSchema, payload: ServiceCall["payload"]): string {
  const valueOf = (name: string) => (typeof payload[name] === "string" ? payload[name] : undefined);
  const filled = pathTemplate.replace(/\{([^{}]+)\}/g, (part, name: string) => valueOf(name) ?? part);
  const isThat = (other: OtherCall) => other.method === method && other.pathTemplate === filled && filled !== pathTemplate;
  const named = schema.endpointsJson.find(isThat);
  if (named) return `${named.id}, “${describeMeaning(named, [])}”`;
  const told = schema.otherCalls?.find(isThat);
  return told ? `${method} ${filled}, “${told.about}”` : "";
}

const verb = /^(?:DELETE|GET|PATCH|POST|PUT)$/i;

/** Some calls take others along: {"calls": [{"method": "DELETE", "path": "/guests/7"}]}. */
function meaningsWithin(payload: unknown, schema: AddonSchema): string[] {
  if (typeof payload !== "object" || payload === null) return [];
  const values: readonly unknown[] = Object.values(payload);
  const texts = values.filter((value) => typeof value === "string");
  const [method, path] = [texts.find((text) => verb.test(text))?.toUpperCase(), texts.find((text) => /^(?:https?:\/)?\/\S+$/.test(text))];
  const isNamed = (call: OtherCall) => call.method === method && isAt(path ?? "", call.pathTemplate);
  const named = schema.endpointsJson.find(isNamed);
  const meaning = named ? describeMeaning(named, []) : schema.otherCalls?.find(isNamed)?.about;
  return [...(method && path ? [`Of ${method} ${path}, which it names: ${meaning || "nobody here knows what that does"}`] : []), ...values.flatMap((value) => meaningsWithin(value, schema))];
}

/** The one may begin with more than the other: "/v1/guests/7" and "/guests/{id}". */
function isAt(address: string, pathTemplate: string): boolean {
  const [path, parts] = [URL.parse(address, "http://service/")?.pathname ?? "", pathTemplate].map((whole) => whole.split("/").filter(Boolean).toReversed());
  const pairs = (parts ?? []).slice(0, path?.length).map((part, place) => [part, path?.[place]]);
  return pairs.some(([part, named]) => part === named) && pairs.every(([part, named]) => part === named || part?.startsWith("{"));
}

/** One that it doesn't know, a service leaves out: "delete carts" of that customer are then all. */
function takesField({ fields, takesOthers, pathTemplate }: AddonEndpoint, name: string): boolean {
  const known = [...(fields ?? []).map((field) => field.name), ...Array.from(pathTemplate.matchAll(/\{([^{}]+)\}/g), ([, part = ""]) => part)];
  return !fields || takesOthers === true || known.some((one) => nameToken(one) === nameToken(name));
}
