import { z } from "zod";
import { doorTokenHeader, promptLineSchema } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isPrivateHost } from "#common/net/private-address.ts";
import { readJsonLines } from "#platform/http/line-reader.ts";
import { request, type RequestResult } from "#platform/http/request.ts";
import type { FleetCore, RemotePromptWork } from "../fleet-types.ts";

const relayPort = 8088;
const doorPatienceMs = 8000;
/** Hardly anybody has a relay. */
const relayPatienceMs = 2000;
/** The door gives a sign of life every 20 s. */
const silenceMs = 60_000;

const refusalSchema = z.object({ error: z.string().min(1) });

/** Whoever is on the way could read it. */
export function mayGetToken(address: string): boolean {
  const parsed = parseWebAddress(address);
  return parsed !== null && (parsed.protocol === "https:" || isPrivateHost(hostOf(parsed)));
}

/** The device's bare address, for the relay. */
export function getTargetCleanIp({ ip, endpoint }: Pick<FleetDevice, "ip" | "endpoint">): string | undefined {
  const hosts = [ip, endpoint].map((text) => URL.parse(/^[a-z]+:\/\//i.test(text) ? text : `http://${text}`)?.hostname ?? "");
  return hosts.find((host) => /^(?:\d{1,3}\.){3}\d{1,3}$/.test(host) && host !== "127.0.0.1");
}

function addressesOf(target: FleetDevice, path: string): { address: string; patienceMs: number }[] {
  const ip = getTargetCleanIp(target);
  return [
    ...(target.endpoint.startsWith("http") ? [{ address: `${target.endpoint.replace(/\/+$/, "")}/api/fleet/${path}`, patienceMs: doorPatienceMs }] : []),
    ...(ip ? [{ address: `http://${ip}:${relayPort}/vyra-relay/${path}`, patienceMs: relayPatienceMs }] : []),
  ];
}

/** Asks the device's own door, and then the relay. The answer's JSON where it fits the schema; else null. */
export async function askPeer<Answer>(
  core: FleetCore, target: FleetDevice, path: string, schema: z.ZodType<Answer>, body?: object,
): Promise<Answer | null> {
  for (const { address, patienceMs } of addressesOf(target, path)) {
    const answer = await call(core, target, address, { body, patienceMs });
    const read = answer.ok ? schema.safeParse(await answer.response.json().catch(() => null)) : null;
    if (read?.success) return read.data;
  }
  return null;
}

/** Runs a prompt on the device. Hanging up ends its work there. */
export async function sendPrompt(
  core: FleetCore, target: FleetDevice, prompt: { prompt: string; botId: string }, { signal, onQuestion }: RemotePromptWork,
): Promise<string> {
  const [door] = addressesOf(target, "execute-prompt");
  if (!door || !target.endpoint.startsWith("http")) throw new Error("It can't be reached from this network.");
  const answer = await call(core, target, door.address, { body: prompt, patienceMs: doorPatienceMs, signal });
  if (!answer.ok) throw new Error(await refusalOf(answer));
  const questions = new Map<string, AbortController>();
  try {
    for await (const value of readJsonLines(answer.response.body ?? new ReadableStream())) {
      const { data: line } = promptLineSchema.safeParse(value);
      if (line?.type === "done") return line.reply;
      if (line?.type === "failed") throw new Error(line.error);
      if (line?.type === "question-over") questions.get(line.questionId)?.abort();
      if (line?.type === "question") {
        const { questionId, text } = line;
        const over = new AbortController();
        questions.set(questionId, over);
        void onQuestion?.(text, over.signal).then((isApproved) => {
          if (!over.signal.aborted) void askPeer(core, target, "answer-question", z.unknown(), { questionId, isApproved });
        });
      }
    }
    throw new Error("The connection broke off before it was done.");
  } finally {
    for (const over of questions.values()) over.abort();
  }
}

async function call(
  core: FleetCore, target: FleetDevice, address: string, { body, patienceMs, signal }: { body?: object | undefined; patienceMs: number; signal?: AbortSignal | undefined },
): Promise<RequestResult> {
  const token = mayGetToken(address) ? core.peers.tokenOf(target.id) : "";
  return request(address, {
    headers: { ...(token && { [doorTokenHeader]: token }), ...(body && { "Content-Type": "application/json" }) },
    ...(body && { method: "POST", body: JSON.stringify(body) }),
    ...(signal && { signal }),
    firstByteMs: patienceMs, silenceMs, via: "host", isOwnersAddress: true,
  });
}

async function refusalOf(answer: Extract<RequestResult, { ok: false }>): Promise<string> {
  if (answer.reason !== "status") return answer.error;
  return refusalSchema.safeParse(await answer.response.json().catch(() => null)).data?.error ?? answer.error;
}
