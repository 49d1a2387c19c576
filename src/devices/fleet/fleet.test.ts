// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { FleetDevice, GoogleProfileDevice } from "#common/fleet/fleet-device.ts";
import { appBuildVersion } from "#settings/brand-config.ts";
import { resolveAppVersion } from "./app-version.ts";
import { deviceFleetManager, fleetCore } from "./device-fleet-manager.ts";
import type { IncomingRemoteSession } from "./fleet-types.ts";
import { startFleet } from "./start-fleet.ts";

const builtAt = 1_790_000_000_000;
const device = (name: string, more: Partial<FleetDevice> = {}): FleetDevice => ({
  id: name, name, os: "windows", appVersion: "1.0.0", buildTimestamp: 0, ip: `ip of ${name}`, endpoint: `http://${name}`, isThisDevice: false, status: "online", ...more,
});
const own = device("Home (This Device)", { isThisDevice: true, buildTimestamp: builtAt });

beforeEach(() => {
  vi.stubGlobal("fetch", vi.fn<typeof fetch>().mockRejectedValue(new TypeError("no network")));
  fleetCore.update({ activeDaraVorDevices: [own], googleAccountDevices: [], incomingRemoteSessions: [] });
});

it.each([["34.0.1", appBuildVersion], ["1.0.5", appBuildVersion], ["2.4.1", "2.4.1"]])("a phone's version %s counts as %s", (told, counts) => {
  vi.stubGlobal("VyraNativeHardware", { getAppVersion: () => told });
  expect(resolveAppVersion()).toBe(counts);
});

it("lists each device once, and says which is older", () => {
  const tablet = device("Galaxy Tab S9", { os: "android", buildTimestamp: builtAt - 119_000 });
  const phone = device("Pixel 8", { os: "android", buildTimestamp: builtAt - 121_000 });
  const googleAccountDevices: GoogleProfileDevice[] = [
    { id: "1", name: "Windows PC", os: "windows" }, { id: "2", name: "Office Desktop", os: "windows" }, { id: "3", ip: phone.ip }, { id: "4", name: "galaxy tab" },
  ];
  fleetCore.update({ activeDaraVorDevices: [own, tablet, phone, device("Tabea's ThinkPad")], googleAccountDevices });
  expect(deviceFleetManager.getUnifiedGoogleProfileDevices()).toMatchObject([
    { name: "Home", isThisDevice: true, updateAvailable: false },
    { name: "Galaxy Tab S9", deviceCategory: "tablet", updateAvailable: false },
    { name: "Pixel 8", deviceCategory: "phone", updateAvailable: true },
    { name: "Tabea's ThinkPad", deviceCategory: "computer" },
    { name: "Office Desktop", status: "not_installed" },
  ]);
});

it.each([
  ["192.168.1.20/", "http://192.168.1.20:47821"], [" 192.168.1.20:9000 ", "http://192.168.1.20:9000"], ["https://desk.example.com//", "https://desk.example.com"],
  ["Office-PC", "http://Office-PC.local:47821"], ["192.168.1.20/pair", "http://192.168.1.20:47821"], ["http://192.168.1.20:47821/pair#code", "http://192.168.1.20:47821"],
])("adds the computer at %j as %s, also when it doesn't answer", async (typed, endpoint) => {
  expect(await deviceFleetManager.connectRemoteDeviceByUrl(typed)).toBe(true);
  expect(deviceFleetManager.getState().remoteControlTarget).toMatchObject({ endpoint, name: `Remote Vyra Bot (${endpoint})` });
});

it("doesn't let this computer work on itself", async () => {
  const { deviceId } = deviceFleetManager.getState().masterAccount;
  deviceFleetManager.stopRemoteControl();
  vi.stubGlobal("fetch", async () => Response.json({ deviceId, deviceName: "Home", os: "linux", version: "2.0.0" }));
  expect(await deviceFleetManager.connectRemoteDeviceByUrl("192.168.1.5")).toBe(false);
  expect(deviceFleetManager.getState()).toMatchObject({ activeDaraVorDevices: [own], remoteControlTarget: undefined });
});

it("leaves the other device, and takes its own bot back, when the owner signs out", async () => {
  const other = device("Laptop", { endpoint: "http://192.168.1.20:47821", ip: "192.168.1.20" });
  const signals: unknown[] = [];
  vi.stubGlobal("fetch", async (_url: string, { body }: RequestInit = {}) => (signals.push(JSON.parse(String(body ?? "{}"))), Response.json({ ok: true, isRefused: false })));
  deviceFleetManager.startRemoteControl(other);
  await deviceFleetManager.signOutGoogle();
  expect(deviceFleetManager.getState()).toMatchObject({ remoteControlTarget: undefined, localBeforeRemoteBotId: undefined });
  await vi.waitFor(() => expect(signals).toContainEqual(expect.objectContaining({ action: "end" })));
});

it("brings back the bot that the owner has last chosen for this device", async () => {
  const [first = "", second = "", third = ""] = botManager.getState().bots.map(({ id }) => id);
  const shows = (bot: string) => vi.waitFor(() => expect(botManager.getActiveBot()?.id).toBe(bot));
  await botManager.selectBot(first, undefined, true);
  const stop = startFleet();
  deviceFleetManager.startRemoteControl(device("Laptop", { activeBotId: second }));
  await shows(second);
  deviceFleetManager.setRemoteViewMode("local");
  await shows(first);
  await botManager.selectBot(third, undefined, true);
  deviceFleetManager.setRemoteViewMode("remote");
  await shows(second);
  deviceFleetManager.stopRemoteControl();
  await shows(third);
  stop();
});

it("comes back to the other device after a reload, and from there to this one's own bot", async () => {
  const [own = "", theirs = ""] = botManager.getState().bots.map(({ id }) => id);
  const shows = (bot: string) => vi.waitFor(() => expect(botManager.getActiveBot()?.id).toBe(bot));
  const laptop = device("Laptop", { activeBotId: theirs });
  fleetCore.update({ activeDaraVorDevices: [laptop] });
  await botManager.selectBot(own, undefined, true);
  const stop = startFleet();
  deviceFleetManager.startRemoteControl(laptop);
  await shows(theirs);
  stop();
  // What a reload leaves.
  fleetCore.update({ remoteControlTarget: undefined, localBeforeRemoteBotId: undefined });
  const time = vi.spyOn(performance, "now").mockReturnValue(1000);
  const stopAgain = startFleet();
  time.mockRestore();
  // He may reload once more before that is through.
  expect(Object.values(sessionStorage)).toContain("Laptop");
  await vi.waitFor(() => expect(deviceFleetManager.getState().remoteControlTarget?.id).toBe("Laptop"));
  await shows(theirs);
  deviceFleetManager.stopRemoteControl();
  await shows(own);
  stopAgain();
});

it("counts a session once, and not any more after the owner has taken his computer back", async () => {
  const session: IncomingRemoteSession = { sessionId: "rs_1", controllerDeviceId: "pc_2", controllerDeviceName: "Laptop", controllerOs: "linux", startedAt: 1 };
  const started = () => deviceFleetManager.getState().remoteAuditLog.filter(({ actionType }) => actionType === "session_start").length;
  const before = started();
  deviceFleetManager.applyIncomingRemoteSessionStart({ ...session, peerId: "prog_1" });
  deviceFleetManager.applyIncomingRemoteSessionStart(session);
  expect(deviceFleetManager.getState().incomingRemoteSessions).toMatchObject([{ sessionId: "rs_1", peerId: "prog_1" }]);
  expect(started()).toBe(before + 1);
  // Its page was loaded anew, and doesn't know its own id yet.
  deviceFleetManager.applyIncomingRemoteSessionStart({ ...session, sessionId: "rs_2", controllerDeviceId: "daravor_local_pc", peerId: "prog_1" });
  expect(deviceFleetManager.getState().incomingRemoteSessions).toMatchObject([{ sessionId: "rs_2" }]);
  deviceFleetManager.applyIncomingRemoteSessionStart({ ...session, peerId: "prog_1" });

  await deviceFleetManager.rejectIncomingRemoteControl();
  expect(deviceFleetManager.applyIncomingRemoteSessionStart(session)).toBe(false);
  expect(deviceFleetManager.getState().incomingRemoteSession).toBeUndefined();
});
