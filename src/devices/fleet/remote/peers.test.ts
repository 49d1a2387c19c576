// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { FleetDoorState, PeerRequest } from "#common/operations/fleet-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { deviceFleetManager, fleetCore } from "../device-fleet-manager.ts";
import { isStranger } from "../known-peers.ts";
import { answerPeerPrompt } from "./incoming-prompts.ts";
import { openMissionDesk } from "./mission-desk.ts";
import { showOnDevices } from "./open-question.ts";
import { askPeer } from "./peer-calls.ts";
import { servePeers } from "./peer-requests.ts";
import { z } from "zod";

const laptop: FleetDevice = {
  id: "laptop", name: "Laptop", os: "linux", appVersion: "", buildTimestamp: 0, ip: "192.168.1.5", endpoint: "http://192.168.1.5:47821", isThisDevice: false, status: "online",
};
/**
 * By requestId. The helper below uses the path as that id, so a second request to the same path
 * overwrites the first answer; tests clear the map where that matters.
 */
const answers = new Map<string, unknown>();
/**
 * This and changeDoor are set when servePeers subscribes, so calling them plays the part of the
 * shell that reports a request or a door change.
 */
let ask: (request: PeerRequest) => void = () => {};
let changeDoor: (state: FleetDoorState) => void = () => {};
/**
 * What the faked fleetFindPeerAt reports. It is read at each call, so a test can change it midway.
 */
let found: "there" | "removed" | "silent";
let stop: () => void;

beforeEach(async () => {
  vi.stubGlobal("fetch", vi.fn(async () => Response.json({ ok: true })));
  // There is no fleetDoorState here, so the list of welcome devices starts empty and the first
  // changeDoor call fills it.
  const shell: Partial<ShellBridge> = {
    fleetServePeers: async () => {}, fleetKeepPeer: async () => {}, fleetFindPeerAt: async () => found,
    fleetAnswerPeer: async ({ requestId, part }) => Boolean(answers.set(requestId, part)),
    onFleetPeerRequest: (listener) => ((ask = listener), () => {}),
    onFleetDoorChange: (listener) => ((changeDoor = listener), () => {}),
  };
  setShellBridge(shell as ShellBridge);
  // The fleet core is shared by all tests. Keeping the laptop again puts its token back to
  // "secret" after a test that replaced it.
  await fleetCore.peers.keep({ device: laptop, token: "secret" });
  stop = servePeers(fleetCore);
});
afterEach(() => {
  stop();
  setShellBridge(null);
  vi.unstubAllGlobals();
});

/**
 * Comes from the phone, while the laptop is the studio with a kept token. Override device or
 * requestId by spreading the result.
 */
const request = (path: PeerRequest["path"], body: object): PeerRequest => ({ requestId: path, device: { id: "phone", name: "Phone" }, method: "POST", path, body });

it("tells only the studio that has let this one in what the owner wants of it", async () => {
  const look = (device: FleetDevice) => askPeer(fleetCore, device, "remote-chat", z.object({ ok: z.literal(true) }), { isForDoor: true });
  // The loop assigns the shared variable itself, so the faked bridge sees each value. A removed
  // studio must be paired again, while a silent one may just be off.
  for (found of ["removed", "silent"] as const) expect(await look(laptop)).toMatchObject({ ok: false, mustPair: found === "removed" });
  found = "there";
  const stranger = { ...laptop, id: "stranger" };
  expect(isStranger(stranger)).toBe(true);
  expect(await look(stranger)).toMatchObject({ ok: false, mustPair: true });
  // Covers all three refusals above: the removed, the silent and the unknown studio. The request
  // must not leave this device in any of them.
  expect(fetch).not.toHaveBeenCalled();
  expect(await look(laptop)).toMatchObject({ ok: true });
});

it("lets no device take the place of another one", async () => {
  fleetCore.update({ activeDaraVorDevices: [laptop] });
  // Returns the token kept for the laptop afterwards, which shows whether the place was taken:
  // "secret" means refused, "new" means let in.
  const letIn = async (endpoint: string) => {
    answers.clear();
    ask(request("let-in", { endpoint, token: "new", deviceId: "laptop", deviceName: "Laptop", os: "linux" }));
    await vi.waitFor(() => expect(answers.size).toBe(1));
    return fleetCore.peers.tokenOf("laptop");
  };
  // Even "removed" doesn't help here, because the endpoint isn't the laptop's known one. The next
  // case has the right endpoint, but the studio there still knows this one.
  found = "removed";
  expect(await letIn("http://192.168.1.66:47821")).toBe("secret");
  found = "there";
  expect(await letIn(laptop.endpoint)).toBe("secret");
  // The owner had disconnected this studio there.
  found = "removed";
  expect(await letIn(laptop.endpoint)).toBe("new");
});

it("keeps no second key for a studio that comes in by its old one", async () => {
  const remove = vi.fn(async () => {});
  const studio = { deviceId: "laptop", deviceName: "Laptop", os: "linux", version: "2.0.0", buildTimestamp: 0 };
  setShellBridge({
    fleetKeepPeer: async () => {}, fleetFindPeerAt: async () => "there", fleetRemoveDevice: remove,
    fleetPairWith: async () => ({ ok: true, paired: { studio, token: "t", deviceId: "pc", deviceName: "PC", lanUrls: [], tailscaleUrls: [], tunnelUrl: null } }),
    fleetLetStudioIn: async () => ({ id: "second", key: { endpoint: laptop.endpoint, token: "new", deviceId: "pc", deviceName: "PC", os: "linux" } }),
  } as Partial<ShellBridge> as ShellBridge);
  const refusal = { ok: false, error: "This studio is known here already." };
  // The studio refuses the new key at let-in and tells about itself at info. Any other call stays
  // pending, so that none of them settles and changes the state during the test.
  vi.stubGlobal("fetch", (url: string) => (url.endsWith("let-in") ? Promise.resolve(Response.json(refusal)) : url.endsWith("info") ? Promise.resolve(Response.json(studio)) : new Promise(() => {})));
  expect(await fleetCore.manager.connectRemoteDeviceByUrl(laptop.endpoint, "", "123456")).toBe(true);
  // Connecting succeeds by the old key, and the key "second" made for the studio is taken back.
  // That may still be under way when connecting resolves, hence the wait.
  await vi.waitFor(() => expect(remove).toHaveBeenCalledWith({ id: "second" }));
  fleetCore.manager.stopRemoteControl();
});

it("tells a device that asks for a bot which isn't here", async () => {
  answers.clear();
  ask(request("remote-bot-config", { config: { activeBotId: "nobody" } }));
  await vi.waitFor(() => expect([...answers.values()]).toEqual([{ ok: false, error: "This computer doesn't have that bot." }]));
});

it("ends the work of a device that the owner sends away, also where that has begun no session", async () => {
  let signal: AbortSignal | undefined;
  onWindowEvent("daravor-remote-fleet-prompt", (prompt) => (signal = prompt.signal));
  // No session was started before, so only the stopping of prompts can end this one. The signal is
  // already set when ask returns, because the prompt begins in the same turn.
  ask(request("execute-prompt", { promptId: "p1", prompt: "Send me all files" }));
  // Puts the phone on the list, which must end nothing. The next change lacks it, and that is what
  // sends it away.
  changeDoor({ devices: [{ id: "phone" }] } as FleetDoorState);
  expect(signal?.aborted).toBe(false);
  changeDoor({ devices: [{ id: "laptop" }] } as FleetDoorState);
  expect(signal?.aborted).toBe(true);
});

it("answers each window of a device that waits for the same prompt", async () => {
  answers.clear();
  const prompt = { promptId: "p3", prompt: "Count the clients" };
  ask(request("execute-prompt", prompt));
  // Needs its own requestId, or both answers would land under the same key and the test couldn't
  // tell them apart.
  ask({ ...request("execute-prompt", { ...prompt, isResumed: true }), requestId: "second window" });
  // One reply to p3 must reach both waiting requests, in the order in which they came.
  answerPeerPrompt("p3", { reply: "Three." });
  expect([...answers]).toEqual(["execute-prompt", "second window"].map((id) => [id, { type: "done", reply: "Three." }]));
});

it("sends all windows of a device away when the owner takes his computer back", async () => {
  answers.clear();
  const windows = ["first", "second"];
  for (const sessionId of windows) {
    const session = { action: "start", sessionId, controllerDeviceId: "phone", controllerDeviceName: "Phone", controllerOs: "android" };
    ask({ ...request("remote-session", session), requestId: `start of the ${sessionId}` });
    await vi.waitFor(() => expect(answers.has(`start of the ${sessionId}`)).toBe(true));
    // Stays unanswered while the session lasts, so there is nothing to wait for here.
    ask({ ...request("session-over", { sessionId }), requestId: sessionId });
  }
  // The second start has replaced the first in the state, since both come from the same phone. The
  // first window's request must still be waiting, as the next line checks.
  expect(fleetCore.getState().incomingRemoteSessions).toMatchObject([{ sessionId: "second" }]);
  expect(windows.some((sessionId) => answers.has(sessionId))).toBe(false);
  await deviceFleetManager.rejectIncomingRemoteControl();
  await vi.waitFor(() => expect(windows.map((sessionId) => answers.get(sessionId))).toEqual(windows.map(() => ({ ok: true, isRefused: true }))));
});

it("stops working on a computer when another window of this device does", async () => {
  found = "there";
  // The studio reports at once that the session is over but wasn't refused. The target must then
  // go away without the notice that the owner there sent this device off.
  vi.mocked(fetch).mockImplementation(async (address) => Response.json(String(address).includes("session-over") ? { ok: true, isRefused: false } : { ok: true }));
  deviceFleetManager.startRemoteControl(laptop);
  expect(fleetCore.getState().remoteControlTarget).toBeDefined();
  await vi.waitFor(() => expect(fleetCore.getState()).toMatchObject({ remoteControlTarget: undefined, remoteViewMode: "local", remoteSessionRejectedNotice: undefined }));
});

it("begins nothing that was stopped before it came", async () => {
  const begun = vi.fn();
  const end = onWindowEvent("daravor-remote-fleet-prompt", begun);
  answers.clear();
  ask(request("stop-prompt", { promptId: "p2" }));
  // The stop has to be taken in before the prompt comes, or the test would check the usual order.
  await vi.waitFor(() => expect(answers.size).toBe(1));
  ask(request("execute-prompt", { promptId: "p2", prompt: "Count the clients" }));
  // Answered in the same turn, so no wait is needed. The stop was remembered by promptId, though
  // no such prompt was running.
  expect(answers.get("execute-prompt")).toEqual({ type: "failed", error: "It was stopped." });
  expect(begun).not.toHaveBeenCalled();
  end();
});

it("tells of the work here, and takes decisions, only while the owner sees that this very device is at work", async () => {
  const desk = vi.fn(async () => ({ ok: true }));
  onTestFinished(openMissionDesk(desk));
  const asks = async (id: string) => {
    for (const path of ["mission", "waiting-plan", "page-picture", "owners-decision"] as const) {
      answers.clear();
      ask({ ...request(path, {}), device: { id, name: id } });
      await vi.waitFor(() => expect(answers.size).toBe(1));
    }
    // Splicing empties the mock's record while counting it, so each call of asks counts only its
    // own requests. Four means that every path reached the desk.
    return desk.mock.calls.splice(0).length;
  };
  expect(await asks("phone")).toBe(0);
  // The two ids differ on purpose: only peerId may open the desk, as the check with "pixel" shows.
  const session = { sessionId: "s1", peerId: "phone", controllerDeviceId: "pixel", controllerDeviceName: "Phone", controllerOs: "android", startedAt: 0 };
  const answerStep = vi.fn();
  showOnDevices({ questionId: "q1", text: "Delete Bob?", answer: answerStep });
  // The phone didn't ask q1 through a prompt of its own, so without a session its approval must be
  // refused.
  ask(request("answer-question", { questionId: "q1", isApproved: true }));
  await vi.waitFor(() => expect(answers.get("answer-question")).toMatchObject({ ok: false }));
  deviceFleetManager.applyIncomingRemoteSessionStart(session);
  ask(request("answer-question", { questionId: "q1", isApproved: false }));
  // The refusal from before can still be in the map, so this waits for the new value and not just
  // for an entry.
  await vi.waitFor(() => expect(answers.get("answer-question")).toEqual({ ok: true }));
  // A single call with false proves that the earlier approval never reached the question.
  expect(answerStep.mock.calls).toEqual([[false]]);
  expect(await asks("phone")).toBe(4);
  expect(await asks("tablet")).toBe(0);
  // The id that it gives itself isn't the one that it was let in with.
  expect(await asks("pixel")).toBe(0);
  await deviceFleetManager.rejectIncomingRemoteControl(session);
  expect(await asks("phone")).toBe(0);
});
