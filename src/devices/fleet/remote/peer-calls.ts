import { z } from "zod";
import { doorTokenHeader, type PeerPath, type PromptRequest } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isPrivateHost } from "#common/net/private-address.ts";
import { request, type RequestResult } from "#platform/http/request.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { FleetCore } from "../fleet-types.ts";

const relayPort = 8088;
const doorPatienceMs = 8000;
/** Hardly anybody has a relay. */
const relayPatienceMs = 2000;
/** Pictures take a while. */
const promptPatienceMs = 60_000;
/** The door gives a sign of life every 5 s. */
const silenceMs = 16_000;
const silenceOf = (name: string) => `${name} doesn't answer. Is it on, and is this device in the same network?`;
const noAnswer = silenceOf("It");
const notLetIn = "It hasn't let this device in. Connect it again: Settings, Devices.";
/** To a key that isn't needed. */
export const alreadyLetIn = "This studio is known here already.";
const outOfReach = "It can't be reached from this network.";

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

function addressesOf(target: FleetDevice, path: PeerPath): { address: string; patienceMs: number }[] {
  const ip = getTargetCleanIp(target);
  return [
    ...(target.endpoint.startsWith("http") ? [{ address: `${target.endpoint.replace(/\/+$/, "")}/api/fleet/${path}`, patienceMs: doorPatienceMs }] : []),
    ...(ip ? [{ address: `http://${ip}:${relayPort}/vyra-relay/${path}`, patienceMs: relayPatienceMs }] : []),
  ];
}

export type PeerAnswer<Value> =
  | { ok: true; value: Value }
  /** `mustPair`: the device doesn't know this one any more. */
  | { ok: false; error: string; mustPair: boolean };

interface PeerQuestion {
  body?: object | undefined;
  signal?: AbortSignal | undefined;
  /** Nobody else is asked where the door doesn't answer. */
  isForDoor?: boolean;
}

/** Asks the device's own door, and then the relay. The first answer that fits the schema counts; else the door's reason. */
export async function askPeer<Value>(
  core: FleetCore, target: FleetDevice, path: PeerPath, schema: z.ZodType<Value>, { body, signal, isForDoor = false }: PeerQuestion = {},
): Promise<PeerAnswer<Value>> {
  let refusal: PeerAnswer<Value> = { ok: false, error: outOfReach, mustPair: false };
  for (const [index, { address, patienceMs }] of addressesOf(target, path).slice(0, isForDoor ? 1 : undefined).entries()) {
    const answer = await call(core, target, address, { body, patienceMs, signal });
    const json: unknown = answer.ok || answer.reason === "status" ? await answer.response.json().catch(() => null) : null;
    const read = answer.ok ? schema.safeParse(json) : null;
    if (read?.success) return { ok: true, value: read.data };
    const error = refusalSchema.safeParse(json).data?.error ?? silenceOf(target.name || "It");
    if (index === 0) refusal = { ok: false, error, mustPair: !answer.ok && answer.reason === "status" && answer.response.status === 401 };
  }
  return refusal;
}

/** Where a prompt's lines come from. Null for a device that only the cloud reaches. */
export async function openPromptLines(core: FleetCore, target: FleetDevice, prompt: PromptRequest, signal: AbortSignal | undefined): Promise<RequestResult> {
  const [door] = target.endpoint.startsWith("http") ? addressesOf(target, "execute-prompt") : [];
  if (!door) return { ok: false, reason: "network", error: outOfReach };
  return call(core, target, door.address, { body: prompt, patienceMs: promptPatienceMs, signal });
}

async function call(
  core: FleetCore, target: FleetDevice, address: string, { body, patienceMs, signal }: { body?: object | undefined; patienceMs: number; signal?: AbortSignal | undefined },
): Promise<RequestResult> {
  // The relay is no part of the studio, and needs no token.
  const token = isDoor(target, address) && mayGetToken(address) ? core.peers.tokenOf(target.id) : "";
  const refusal = isDoor(target, address) ? await refusalAt(target, address, token) : null;
  if (refusal) return refusal;
  return request(address, {
    headers: { ...(token && { [doorTokenHeader]: token }), ...(body && { "Content-Type": "application/json" }) },
    ...(body && { method: "POST", body: JSON.stringify(body) }),
    ...(signal && { signal }),
    firstByteMs: patienceMs, silenceMs, via: "host", isOwnersAddress: true,
  });
}

function isDoor({ endpoint }: FleetDevice, address: string): boolean {
  return URL.parse(address)?.origin === URL.parse(endpoint)?.origin;
}

/** In another network, somebody else has the device's address: he gets neither the token nor what the owner writes. */
async function refusalAt({ id }: FleetDevice, address: string, token: string): Promise<Extract<RequestResult, { ok: false }> | null> {
  const { fleetFindPeerAt } = getShellBridge() ?? {};
  // A phone asks the computer whose page it shows.
  if (!fleetFindPeerAt) return null;
  const found = token ? await fleetFindPeerAt({ id, address: new URL(address).origin }).catch(() => "silent") : "removed";
  if (found === "there") return null;
  if (found === "silent") return { ok: false, reason: "network", error: noAnswer };
  return { ok: false, reason: "status", error: notLetIn, response: Response.json({ error: notLetIn }, { status: 401 }) };
}

export async function refusalOf(answer: Extract<RequestResult, { ok: false }>): Promise<string> {
  if (answer.reason !== "status") return noAnswer;
  return refusalSchema.safeParse(await answer.response.json().catch(() => null)).data?.error ?? noAnswer;
}
