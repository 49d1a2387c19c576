// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { deviceFleetManager, fleetCore } from "#devices/fleet/device-fleet-manager.ts";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { request } from "#platform/http/request.ts";
import { updateSettings } from "#settings/settings-store.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { deviceTools } from "./device-tools.ts";

// Vitest moves this above the imports, so the modules under test already load the replaced
// `request`.
vi.mock("#platform/http/request.ts");

const done: string[] = [];
const context = { logActivity() {}, signal: new AbortController().signal, task: { sessionId: "s" } } as unknown as ExtendedToolContext;
const atHome = { brand: "lg", type: "tv", connectionType: "lan", status: "online", lastSeen: 0 } as const;

// Builds a small home with names that are close or equal on purpose: two bedroom lights, two
// laptops, two devices called "Mini" and two televisions called "Frame".
beforeEach(async () => {
  done.length = 0;
  await updateSettings((settings) => ({ ...settings, homeAssistantUrl: "http://home.test", homeAssistantToken: "token" }));
  const lights = [["light.k1", "Kitchen light"], ["light.b1", "Bedroom light left"], ["light.b2", "Bedroom light right"]].map(([entity_id, friendly_name]) => ({ entity_id, attributes: { friendly_name } }));
  vi.mocked(request).mockImplementation(async (address, { body } = {}) => {
    // A request with a body is an order. It is noted as service, entity and details, such as
    // "turn_on light.k1 brightness_pct=30"; one without a body asks for the states and gets the
    // three lights.
    if (body) {
      const { entity_id: entity, ...details } = JSON.parse(String(body)) as { entity_id: string };
      done.push([new URL(String(address)).pathname.split("/").at(-1), entity, ...Object.entries(details).map(([name, value]) => `${name}=${String(value)}`)].join(" "));
    }
    return { ok: true, response: Response.json(String(address).endsWith("/states") ? lights : []) };
  });
  const device = { os: "linux", appVersion: "", buildTimestamp: 0, ip: "", isThisDevice: false, status: "online" } as const;
  // The place in the list makes the id and the host, so the two "Mini" are pc2 and pc3 and can be
  // told apart by that.
  fleetCore.update({ activeDaraVorDevices: ["Laptop (office)", "Laptop (home)", "Mini", "Mini"].map((name, place) => ({ ...device, id: `pc${place}`, name, endpoint: `cloud://pc${place}` })) });
  vi.spyOn(deviceFleetManager, "startRemoteControl").mockImplementation(({ id, name = "" }) => void done.push(`${name} ${id}`));
  const televisions = ["TV kitchen", "TV bedroom", "Frame", "Frame"].map((name, place) => ({ ...atHome, id: `tv${place}`, name, ip: `10.0.0.${place}` }));
  vi.spyOn(smartDeviceHub, "refreshState").mockResolvedValue({ ...smartDeviceHub.getState(), pairedDevices: televisions });
  // `push` gives the new length, at least 1, so the order is noted and reported as successful in
  // one go.
  vi.spyOn(smartDeviceHub, "controlSmartTvOrAdb").mockImplementation(async ({ ip }) => ({ ok: Boolean(done.push(ip)), message: "" }));
});

const light = (entityId: string) => ({ tool: "control_smart_device", domain: "light", service: "turn_off", entityId }) as const;

// Each row pairs an action with a text to find: in the order that went out if it was done,
// otherwise in the answer. The row with `extra` shows that an "entity_id" of "all" hidden in the
// details doesn't widen the order beyond light.k1.
it.each([
  [light("light.k1"), "light.k1"], [light("kitchen light"), "light.k1"], [{ ...light("light.k1"), service: "light.turn on", brightness_pct: 30, reason: "It is late" }, "turn_on light.k1 brightness_pct=30"],
  [{ ...light("light.k1"), service: "turn_on", extra: '{"brightness_pct": 30, "entity_id": "all"}' }, "turn_on light.k1 brightness_pct=30"],
  [light("all"), "all"], [light("light.k1, left bedroom light"), "light.k1,light.b1"],
  [light("bedroom light"), "Which one? There are: light.b1 (Bedroom light left), light.b2"], [light("light.kitchen"), "There is no light.kitchen"],
  [{ tool: "control_smart_tv", device: "the bedroom TV", command: "mute" }, "10.0.0.1"], [{ tool: "control_smart_tv", device: "TV", command: "mute" }, "Which device?"], [{ tool: "control_smart_tv", device: "my TV", command: "mute" }, "Which device?"],
  [{ tool: "remote_control_device", device: "my office laptop" }, "Laptop (office)"], [{ tool: "remote_control_device", device: "laptop" }, "Which one?"],
  [{ tool: "remote_control_device", device: "my Mini" }, "Which one? There are: Mini (pc2), Mini (pc3)"], [{ tool: "remote_control_device", device: "Mini (pc3)" }, "Mini pc3"],
  [{ tool: "control_smart_tv", device: "Frame", command: "mute" }, "Frame (10.0.0.2), Frame (10.0.0.3)"], [{ tool: "control_smart_tv", device: "Frame (10.0.0.3)", command: "mute" }, "10.0.0.3"],
] as const)("%j reaches what is meant, and nothing that only might be", async (action, expected) => {
  const answer = await deviceTools[action.tool](action, context);
  const isDone = typeof answer === "object" && answer.outcome === "done";
  expect(isDone ? done.at(-1) : JSON.stringify([answer, ...done])).toContain(expected);
  // Exactly one order for a success and none for a question back, so a tool that asks "Which one?"
  // but acts all the same would fail here.
  expect(done).toHaveLength(isDone ? 1 : 0);
});
