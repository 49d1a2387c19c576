import { middleCut } from "#common/text/middle-cut.ts";
import { answerLines } from "#connectors/official-api/answer-lines.ts";
import { callOfficialApi } from "#connectors/official-api/call-official-api.ts";
import { findServiceCall } from "#connectors/official-api/find-service-call.ts";
import { serviceCallIn } from "../../browser/actions/guards/service-call.ts";
import { deedAtService } from "../../browser/actions/guards/service-deed.ts";
import type { Finder } from "./finder.ts";

const longestRecord = { head: 1500, tail: 500 };
const namesIn = (path: string) => Array.from(path.matchAll(/\{([^{}]+)\}/g), ([, name = ""]) => name);

/** What a call changes or deletes, as the service has it now: "/orders/{id}" tells that of "/orders/{id}/refund". Only a call that is known to do nothing else is made. */
export const findRecordAtService: Finder = async ({ action }) => {
  const { payload, ...call } = serviceCallIn(action);
  const found = findServiceCall(call);
  if ("problem" in found || !found.endpoint.mutating) return [];
  const { schema, endpoint } = found;
  // Whoever sets a whole list anew takes out what came meanwhile.
  const setsIt = (path: string) => path === endpoint.pathTemplate && endpoint.method !== "POST";
  const tellsOfIt = (path: string) => (path.endsWith("}") || setsIt(path)) && `${endpoint.pathTemplate.replace(/\?.*/, "")}/`.startsWith(`${path}/`) && namesIn(path).every((name) => payload[name] !== undefined);
  const [reading] = schema.endpointsJson.filter(({ mutating, pathTemplate }) => !mutating && tellsOfIt(pathTemplate)).toSorted((one, other) => other.pathTemplate.length - one.pathTemplate.length);
  if (!reading) return [];
  const asked = { provider: call.provider, action: reading.id, payload: Object.fromEntries(namesIn(reading.pathTemplate).map((name) => [name, payload[name]])) };
  const deed = deedAtService({ tool: action.tool, ...asked }).reading;
  if (!deed || deed.unproven) return [];
  const answer = await callOfficialApi(asked);
  return answer.ok ? [`the service has this there:\n${middleCut(answerLines(answer.data), longestRecord)}`] : [];
};
