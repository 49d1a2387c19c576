/*
 * Sends a JSON list of requests to OBS Studio over its WebSocket as one batch, and sums up the
 * answers as output and error text. The list is checked before any connection is made. Connecting
 * and the batch each run under a time limit and the caller's abort signal, and what fails there
 * comes back as a result instead of being thrown.
 */
import { OBSWebSocket, RequestBatchExecutionType } from "obs-websocket-js/json";
import { z } from "zod";
import { reasonOf } from "#common/text/reason-of.ts";

interface ObsPlace {
  address: string;
  password: string;
}

const usualAddress = "ws://127.0.0.1:4455";

const requestsSchema = z.array(z.object({ requestType: z.string().min(1), requestData: z.record(z.string(), z.unknown()).optional() })).min(1);
const connectPatienceMs = 5000;
/** A list of requests may also hold pauses. */
const longestRunMs = 2 * 60_000;
/** OBS's own number for it. */
const wrongPassword = 4009;

/** Has OBS Studio do one request after the other, up to the first that it refuses. */
export async function runInObs(script: string, { address, password }: ObsPlace, signal: AbortSignal): Promise<{ ok: boolean; stdout: string; stderr: string }> {
  const failed = (stderr: string) => ({ ok: false, stdout: "", stderr });
  const requests = readRequests(script);
  if (!requests) return failed('A script for OBS Studio is a list of its requests, such as [{"requestType":"SetCurrentProgramScene","requestData":{"sceneName":"Live"}}].');
  const obs = new OBSWebSocket();
  try {
    // An empty address or password counts as not given.
    await before(obs.connect(address || usualAddress, password || undefined), connectPatienceMs, signal);
    const results = await before(obs.callBatch(requests as Parameters<typeof obs.callBatch>[0], { haltOnFailure: true, executionType: RequestBatchExecutionType.SerialRealtime }), longestRunMs, signal);
    const refused = results.find(({ requestStatus }) => !requestStatus.result);
    const told = results.filter((result) => result !== refused).map(({ requestType, responseData }) => `${requestType}: ${JSON.stringify(responseData ?? "done")}`);
    // The answers end with the refused request: of three requests with the second refused, two
    // answers come back, the first is told in stdout, and one is left.
    const left = requests.length - results.length;
    const problem = refused && `OBS Studio refused ${refused.requestType}: ${"comment" in refused.requestStatus ? refused.requestStatus.comment : refused.requestStatus.code}.${left > 0 ? ` The ${left} after it were not made.` : ""}`;
    return { ok: !problem && left === 0, stdout: told.join("\n"), stderr: problem ?? "" };
  } catch (error) {
    // Once OBS has accepted the connection, the error's own words fit, such as those for a timeout
    // or a stop; before that, the owner needs to know what to set up.
    if (obs.identified) return failed(reasonOf(error));
    return failed((error as { code?: unknown }).code === wrongPassword
      ? "OBS Studio doesn't take the password. The owner finds it there under Tools, WebSocket Server Settings, and enters it in the studio's settings."
      : "OBS Studio doesn't answer. The owner has to start it, and to turn on Tools, WebSocket Server Settings.");
  } finally {
    // Nobody waits for this, so a rejection has to be caught here.
    void obs.disconnect().catch(() => {});
  }
}

function readRequests(script: string): z.infer<typeof requestsSchema> | undefined {
  try {
    const read: unknown = JSON.parse(script);
    // A single request without a list around it becomes a list of one.
    return requestsSchema.safeParse(Array.isArray(read) ? read : [read]).data;
  } catch {
    return undefined;
  }
}

/**
 * Whichever comes first settles the promise: the work, the time limit or the abort. The work
 * itself isn't cancelled; here the caller's disconnect ends it.
 */
function before<Value>(work: Promise<Value>, longestMs: number, signal: AbortSignal): Promise<Value> {
  return new Promise((resolve, reject) => {
    const end = (reason: string) => () => reject(new Error(reason));
    const patience = setTimeout(end("OBS Studio didn't answer in time."), longestMs);
    const stop = end("The script was stopped.");
    signal.addEventListener("abort", stop);
    work.then(resolve, reject).finally(() => {
      clearTimeout(patience);
      signal.removeEventListener("abort", stop);
    });
  });
}
