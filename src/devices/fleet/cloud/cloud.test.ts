// @vitest-environment happy-dom
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { runInMainWindow } from "#platform/windows/main-window.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { startGateway, type Gateway } from "../../../../tests/world/gateway/gateway-server.ts";
import { deviceFleetManager, fleetCore } from "../device-fleet-manager.ts";
import { lookForCommands } from "./look-for-commands.ts";

/**
 * One gateway serves the whole file. Its fleet data outlives a single test, while the sign-in, the
 * bridge and strict mode are set anew around each one.
 */
let gateway: Gateway;
const sessionKey = "daravor_fleet_session_jwt_v2";
/**
 * An empty e-mail gives the signed-out form: signedIn is false, and `email && …` makes fleetToken
 * "" too, so sendCloudCommand would return false.
 */
const account = (email: string) => ({
  deviceId: "pc_laptop", deviceName: "Laptop", os: "linux", signedIn: email !== "", email, fleetToken: email && "f".repeat(64), name: "", avatarUrl: "",
});

beforeAll(async () => {
  gateway = await startGateway();
  // Waits until the main window's callback has run. The comma expression resolves the promise
  // first and then returns a function that does nothing.
  await new Promise<void>((resolve) => void runInMainWindow(() => (resolve(), () => {})));
  vi.spyOn(BrandConfig, "activeCloudGatewayUrl", "get").mockReturnValue(gateway.address);
});
afterAll(() => gateway.close());
beforeEach(async () => {
  // There is no fleetDiscoverDevices here, so discoverDevices would go straight to the heartbeat.
  // The test that needs a search sets a bridge of its own.
  const shell: Partial<ShellBridge> = {
    fleetGoogleLogin: async ({ email }) => ({ ok: true, masterAccount: account(email) }),
    fleetGoogleLogout: async () => ({ masterAccount: account("") }),
  };
  setShellBridge(shell as ShellBridge);
  await deviceFleetManager.signIn("ana@tea.test");
  gateway.requests = [];
});
afterEach(async () => {
  // The setting would outlive the test that switches it on and close the gateway for the next one.
  await updateSettings((settings) => ({ ...settings, strictLocalOnlyMode: false }));
  setShellBridge(null);
});

/** The owner's other computer, as far as it speaks with the gateway. */
function tower() {
  const headers = { "x-fleet-token": "tower" };
  const ask = async (step: string, body: object) => {
    const answer = await fetch(`${gateway.address}/v1/fleet/${step}`, { method: "POST", headers, body: JSON.stringify({ email: "ana@tea.test", ...body }) });
    return (await answer.json()) as { pendingCommands?: { commandType: string; payload: Record<string, unknown> }[] };
  };
  return {
    // Looking is a heartbeat: it makes the tower known to the gateway and brings what waits for
    // it, in one call.
    look: async () => (await ask("heartbeat", { deviceId: "pc_tower", deviceName: "Tower", os: "linux" })).pendingCommands ?? [],
    tell: (commandType: string, payload: object) =>
      ask("command", { targetDeviceId: "pc_laptop", fromDeviceId: "pc_tower", fromDeviceName: "Tower", commandType, payload }),
  };
}

it("gets a new session when the gateway has ended the old one, and forgets it with the account", async () => {
  const first = localStorage.getItem(sessionKey);
  // The token in localStorage stays, so the device goes on with a session that the gateway no
  // longer knows. withSession meets a 401 by forgetting the token and asking once more with a new
  // one.
  gateway.fleet.sessions.clear();
  await deviceFleetManager.syncCloudFleetHeartbeat();
  expect(deviceFleetManager.getState().cloudProblem).toBe("");
  expect(localStorage.getItem(sessionKey)).not.toBeNull();

  await deviceFleetManager.signIn("ben@tea.test");
  // The test gateway's token holds the e-mail in readable form, which shows whose session is
  // stored.
  expect(localStorage.getItem(sessionKey)).toContain("ben@tea.test");
  expect(localStorage.getItem(sessionKey)).not.toBe(first);
  await deviceFleetManager.signOutGoogle();
  expect(localStorage.getItem(sessionKey)).toBeNull();
  expect(deviceFleetManager.getState().activeDaraVorDevices).toHaveLength(1);
});

it("leaves an account's devices with it, also when they are told of late", async () => {
  // Puts the tower into ana's account, so that the late answer has a device to bring.
  await tower().look();
  // Not awaited on purpose: it starts under ana and may end when ben is already signed in. Its
  // devices must not get into ben's list.
  const late = deviceFleetManager.syncCloudFleetHeartbeat();
  await deviceFleetManager.signIn("ben@tea.test");
  await late;
  expect(deviceFleetManager.getState().activeDaraVorDevices).toMatchObject([{ isThisDevice: true }]);
});

it("goes by the cloud where the door doesn't answer, and Stop ends it on both sides", async () => {
  const other = tower();
  await other.look();
  // Comes after the tower's own look, since hasCloudRoad wants pc_tower among the cloudDevices.
  await deviceFleetManager.syncCloudFleetHeartbeat();
  // An http endpoint doesn't count as away by itself: goesByCloud also wants a remoteProblem that
  // doesn't ask for pairing. The test counts on no answer at port 9.
  const target: FleetDevice = {
    id: "pc_tower", name: "Tower", os: "linux", appVersion: "", buildTimestamp: 0, ip: "127.0.0.1", endpoint: "http://127.0.0.1:9", isThisDevice: false, status: "online",
  };
  fleetCore.update({ remoteControlTarget: target });
  // Each run needs its own id, because the waiting listeners are kept by prompt id.
  const run = (signal: AbortSignal) => deviceFleetManager.executePromptOnRemoteTarget("Count the cups", "vyra", { signal, promptId: `rp_${Math.random()}` });
  // The command reaches the gateway some time after the run has started, so the tower looks again
  // until it is there. The requestId it gives back is the run's promptId.
  const asked = () => vi.waitFor(async () => {
    const found = (await other.look()).find(({ commandType }) => commandType === "execute_prompt");
    expect(found).toBeDefined();
    return found?.payload["requestId"];
  });

  const answered = run(new AbortController().signal);
  await other.tell("prompt_reply", { requestId: await asked(), type: "done", reply: "Seven." });
  // The reply lies at the gateway until this heartbeat fetches it. Then prompt_reply passes it to
  // the listener, which ends the run.
  await deviceFleetManager.syncCloudFleetHeartbeat();
  expect(await answered).toEqual({ reply: "Seven." });

  const stop = new AbortController();
  // The catch is attached at once, so the rejection by stop.abort() never goes unhandled and can
  // be compared as text.
  const stopped = run(stop.signal).catch((error: Error) => error.message);
  const promptId = await asked();
  stop.abort();
  expect(await stopped).toBe("It was stopped.");
  // stop_prompt is sent without waiting after the run has been rejected, so it may arrive a little
  // later than the error.
  await vi.waitFor(async () => expect(await other.look()).toMatchObject([{ commandType: "stop_prompt", payload: { promptId } }]));
  expect(deviceFleetManager.getState().cloudPrompts).toEqual([]);
  // fleetCore is shared by the tests, and the target would still be set in the next one.
  fleetCore.update({ remoteControlTarget: undefined });
});

it("still reaches by the cloud what stands in this network and hasn't let this device in", async () => {
  await tower().look();
  await deviceFleetManager.syncCloudFleetHeartbeat();
  const [own] = deviceFleetManager.getState().activeDaraVorDevices;
  const atDoor = { id: "pc_tower", name: "Tower", os: "linux", appVersion: "", buildTimestamp: 0, ip: "192.168.1.7", endpoint: "http://192.168.1.7:47821", isThisDevice: false, status: "online" };
  // Takes the place of the whole bridge from beforeEach. The search reports the tower at its door,
  // though the list already has it by the cloud.
  setShellBridge({ fleetDiscoverDevices: async () => ({ ok: true, activeDaraVorDevices: [own, atDoor], googleAccountDevices: [], masterAccount: account("ana@tea.test") }) } as Partial<ShellBridge> as ShellBridge);
  await deviceFleetManager.discoverDevices();
  // The cloud entry has won over the one at the door, which is byCloud's work in discovery.ts.
  expect(deviceFleetManager.getState().activeDaraVorDevices).toMatchObject([{ isThisDevice: true }, { id: "pc_tower", endpoint: "cloud://pc_tower" }]);
});

it("looks often while devices work together, now and then while they don't, and never where nothing may leave", async () => {
  // Only the interval is faked. Promises, setTimeout and Date stay real, so the awaits below still
  // come to an end.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  // lookForCommands calls this through core.manager at each beat, so the spy on the object catches
  // it and nothing is sent.
  const beats = vi.spyOn(deviceFleetManager, "syncCloudFleetHeartbeat").mockResolvedValue();
  const beatsIn = (ms: number) => {
    beats.mockClear();
    vi.advanceTimersByTime(ms);
    return beats.mock.calls.length;
  };
  const stop = lookForCommands(fleetCore);
  const idle = beatsIn(300_000);
  fleetCore.update({ cloudPrompts: ["rp_1"] });
  // An open prompt sets the pace to 4000 ms, and 40,000 / 4000 gives the 10 beats expected below.
  const busy = beatsIn(40_000);
  await updateSettings((settings) => ({ ...settings, strictLocalOnlyMode: true }));
  // Strict mode makes the pace 0, which clears the interval: no beat in ten minutes, and no timer
  // left.
  const closed = [beatsIn(600_000), vi.getTimerCount()];
  fleetCore.update({ cloudPrompts: [] });
  stop();
  vi.useRealTimers();
  beats.mockRestore();
  // Compared only after the clean-up, so that a failure leaves no faked timers or spy behind.
  expect([idle, busy, closed]).toEqual([1, 10, [0, 0]]);
});
