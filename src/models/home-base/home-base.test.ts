// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { buildHomeBaseCandidates, classifyHomeBaseTransport } from "./candidates.ts";
import { loadHomeBasePairing, saveHomeBasePairing } from "./home-base-pairing.ts";
import { inferViaHomeBaseGpu } from "./infer.ts";

const lan = "http://192.168.1.20:47821";
const tailscale = "http://100.64.0.1:47821";
const token = "token-of-sixteen-characters";
/**
 * The computer names no tailscale address and no tunnel. Saving this keeps the stored tailscale
 * list but sets the tunnel to null.
 */
const health = { ok: true, ollamaOnline: true, residentModel: "gemma", endpoints: { lanUrls: [lan], tailscaleUrls: [], tunnelUrl: null } };
const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status });
const stream = (...events: object[]) => new Response(events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join(""), { headers: { "content-type": "text/event-stream" } });

// A successful probe changes the stored pairing, hostOrigin and tunnel included, so each test
// starts from a whole one again.
beforeEach(() => {
  saveHomeBasePairing({ fleetToken: token, deviceId: "p", deviceName: "Phone", lanUrls: [lan], tailscaleUrls: [tailscale], tunnelUrl: "https://x.trycloudflare.com" });
});

/** A computer that answers the prompt with this; the address that is asked first stays silent where it's said. */
const computer = (answer: () => Response | Promise<Response>, silent = "") =>
  vi.fn(async (address: RequestInfo | URL, options?: RequestInit) => {
    // This request settles only when its signal is aborted, which happens once another address has
    // won the race.
    if (silent && String(address).startsWith(silent)) return new Promise<Response>((_, reject) => options?.signal?.addEventListener("abort", () => reject(new Error("aborted"))));
    return String(address).endsWith("gpu-health") ? json(health) : answer();
  });

it("knows the ways to the computer, the nearest first", () => {
  expect([lan, tailscale, "http://100.63.0.1", "http://100.127.255.1", "https://a.test", "?"].map(classifyHomeBaseTransport)).toEqual(["lan", "tailscale", "lan", "tailscale", "tunnel", "lan"]);
  const device = { id: "d", name: "PC", os: "windows", appVersion: "", buildTimestamp: 0, ip: "127.0.0.1", endpoint: "cloud://d", isThisDevice: false, status: "online" } as const;
  // Only the last of the three gives an address: the first has a loopback ip, and the second runs
  // android.
  const fleetDevices = [device, { ...device, os: "android", ip: "192.168.1.30" }, { ...device, ip: "192.168.1.31" }];
  // The stored addresses come in although only the devices are passed, and the device's address
  // follows the stored lan one.
  expect(buildHomeBaseCandidates({ fleetDevices })).toEqual([lan, "http://192.168.1.31:47821", tailscale, "https://x.trycloudflare.com"]);
});

it("streams from whichever address answers first, and remembers it", async () => {
  const onChunk = vi.fn();
  // The lan address is asked first but stays silent, so the tailscale one wins in spite of its
  // later start. The model named in the last event goes before the "gemma" of the health answer.
  const fetchImpl = computer(() => stream({ textChunk: "There are " }, { textChunk: "three." }, { done: true, model: "qwen", inferenceMs: 7 }), lan);
  const messages = [{ role: "user", content: "How many?" }];
  expect(await inferViaHomeBaseGpu({ messages, onChunk, fetchImpl })).toMatchObject({ handled: true, replyText: "There are three.", model: "qwen", endpoint: tailscale, inferenceMs: 7 });
  expect(onChunk.mock.calls.flat()).toEqual(["There are ", "three."]);
  expect(loadHomeBasePairing()?.hostOrigin).toBe(tailscale);
});

// The first token has 15 characters, one fewer than the probe demands, so no request goes out. In
// the other cases the health check succeeds and only the inference request fails.
it.each<[string, Partial<Parameters<typeof inferViaHomeBaseGpu>[0]>, string]>([
  ["a short token", { fleetToken: "fifteen-letters" }, "home_base_unreachable_within_800ms"],
  ["an error", { fetchImpl: computer(() => json({}, 503)) }, "home_base_http_503"],
  ["an end without words", { fetchImpl: computer(() => stream({ done: true })) }, "home_base_empty_reply"],
  ["something else than an answer", { fetchImpl: computer(() => json({ text: "" })) }, "home_base_invalid_json"],
  ["a broken connection", { fetchImpl: computer(() => Promise.reject(new Error("gone"))) }, "gone"],
])("leaves the turn to the cloud after %s", async (_case, more, fallbackReason) => {
  // The case's own values come last, so that its fetchImpl replaces the one given here.
  expect(await inferViaHomeBaseGpu({ messages: [], fetchImpl: computer(() => json({})), ...more })).toEqual({ handled: false, stage: "cloud_gemini_fallback", fallbackReason });
});

it("ends with the turn", async () => {
  const stop = new AbortController();
  // The stop comes during the inference request, after the probe has succeeded. The caller must
  // see the signal's own reason, not the "aborted" of the fetch, and no unhandled result, which
  // would send a stopped turn on to the cloud.
  const fetchImpl = computer(async () => {
    stop.abort(new Error("stopped"));
    throw new Error("aborted");
  });
  await expect(inferViaHomeBaseGpu({ messages: [], fetchImpl, signal: stop.signal })).rejects.toThrow("stopped");
});
