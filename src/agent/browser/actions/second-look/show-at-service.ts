import { isRecord } from "#common/is-record.ts";
import { jsonInReply } from "#common/text/json-in-reply.ts";
import { nameToken } from "#common/text/name-token.ts";
import { answerLines } from "#connectors/official-api/answer-lines.ts";
import { callOfficialApi } from "#connectors/official-api/call-official-api.ts";
import { describeCalls } from "#connectors/official-api/describe-calls.ts";
import { findServiceCall } from "#connectors/official-api/find-service-call.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { serviceCallIn } from "../guards/service-call.ts";
import { deedAtService } from "../guards/service-deed.ts";
import { showCalls } from "./second-look-prompt.ts";
import type { Showing } from "./show-first.ts";

/**
 * "get_order {\"id\": \"A7\"}", at the service where the step would change something. A call that others have described may ship an order while it
 * "shows" it: nobody sees what a look asks for, so it is answered only by those that are known to read.
 */
export function showingAtService(action: AgentAction): Showing | undefined {
  const { provider } = serviceCallIn(action);
  const found = findServiceCall(serviceCallIn(action));
  const onlyReads = (name: string, payload = {}) => {
    const { reading } = deedAtService({ tool: action.tool, provider, action: name, payload });
    return reading !== null && !reading.unproven;
  };
  const readings = "schema" in found ? found.schema.endpointsJson.filter(({ mutating, id }) => !mutating && onlyReads(id)) : [];
  const show = async (wanted: string) => {
    const [name = ""] = /^[\w.-]+/.exec(wanted.trim()) ?? [];
    const given = jsonInReply(wanted);
    const call = { provider, action: name, payload: isRecord(given) ? given : {} };
    if (!readings.some(({ id }) => nameToken(id) === nameToken(name)) || !onlyReads(name, call.payload)) return null;
    const answer = await callOfficialApi(call);
    return answer.ok ? answerLines(answer.data) : answer.summary;
  };
  return readings.length > 0 ? { question: `${showCalls} ${describeCalls({ endpointsJson: readings })}`, show } : undefined;
}
