// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { FleetDoorState } from "#common/operations/fleet-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { deviceFleetManager, fleetCore } from "../device-fleet-manager.ts";

/**
 * By default another device with a web address, so whether it takes updates depends only on its
 * being a stranger or not.
 */
const device = (name: string, more: Partial<FleetDevice> = {}): FleetDevice => ({
  id: name, name, os: "linux", appVersion: "1.1.0", buildTimestamp: 0, ip: "", endpoint: `http://${name}.local`, isThisDevice: false, status: "online", ...more,
});
const useShell = (shell: Partial<ShellBridge>) => setShellBridge({ isDesktopShell: true, ...shell } as ShellBridge);
/**
 * The door itself is open; what is missing is the pairing, and with it the link.
 */
const closedDoor: FleetDoorState = { isOpen: true, addresses: ["http://192.168.1.5:47821"], problem: "", tunnel: { canOpen: false, url: "" }, pairing: null, devices: [] };

beforeEach(() => fleetCore.update({ activeDaraVorDevices: [device("Home", { isThisDevice: true })] }));
afterEach(() => setShellBridge(null));

it("shows a link for one more device until that is connected", async () => {
  const openDoor = { ...closedDoor, pairing: { url: "http://192.168.1.5:47821/pair#secret", code: "123456", expiresAt: 1 } };
  const fleetStopPairing = vi.fn(async () => {});
  // Holds the listener that the dialog registers, so that the test can play the host and report
  // changes of the door.
  let change = (_door: FleetDoorState) => {};
  useShell({
    fleetDoorState: async () => closedDoor, fleetStartPairing: async () => ({ ok: true, door: openDoor }), fleetStopPairing,
    onFleetDoorChange: (listener) => ((change = listener), () => {}),
  });
  const shown = () => deviceFleetManager.getState().activePushInstallModal;
  await deviceFleetManager.pushInstallToGoogleDevice({ id: "1", name: "Ana & Bob's tablet", os: "android" });
  // Name and system go into the query, before the fragment with the secret. The "&" in the name
  // has to be encoded, or it would start a new parameter.
  expect(shown()?.autoPairAppUrl).toBe("http://192.168.1.5:47821/pair?d=Ana+%26+Bob%27s+tablet&os=android#secret");
  // The pairing is gone and a device is connected: the dialog takes that as success and removes
  // the link.
  change({ ...closedDoor, devices: [{ id: "7", name: "Tablet", addedAt: 1, lastSeenAt: 1, isConnected: true }] });
  expect(shown()).toMatchObject({ autoPairAppUrl: "", statusMessage: "Tablet is connected." });
  // Again no pairing, but now no device either, so the link has simply run out.
  change(closedDoor);
  expect(shown()?.statusMessage).toBe("This link isn't good any more.");
  change(openDoor);
  deviceFleetManager.closePushInstall();
  // The count covers the whole test: neither the connection nor the expired link has stopped the
  // pairing, only the closing of the dialog.
  expect([shown(), fleetStopPairing.mock.calls.length]).toEqual([undefined, 1]);

  // The dialog stays open after a failed start and shows the reason, no longer busy.
  useShell({ fleetStartPairing: async () => ({ ok: false, error: "This computer is in no network." }) });
  expect(await deviceFleetManager.pushInstallToGoogleDevice({ id: "" })).toEqual({ ok: false, message: "This computer is in no network." });
  expect(shown()).toMatchObject({ isBusy: false, statusMessage: "This computer is in no network." });
});

it("tells of each device whether it updates, and updates this one last", async () => {
  const order: string[] = [];
  useShell({
    fleetKeepPeer: async () => {},
    // Null for Attic means that its door doesn't answer, which sends its order on to the cloud;
    // that fails here too, hence its message.
    fleetPushUpdateDevice: async ({ deviceName }) => (order.push(deviceName), deviceName === "Laptop" ? { ok: true, message: "It loads version 2." } : null),
    fleetSelfUpdate: async () => (order.push("Home"), { ok: false, message: "You have changed notes.ts." }),
  });
  const others = [device("Laptop"), device("Attic")];
  // Keeping a peer makes it known. "Stranger" is put into the list without that, so it gets no
  // order and no line in the message.
  for (const other of others) await fleetCore.peers.keep({ device: other, token: "t" });
  fleetCore.update((state) => ({ activeDaraVorDevices: [...state.activeDaraVorDevices, ...others, device("Stranger")] }));
  expect(await deviceFleetManager.pushUpdateToAllDevices()).toEqual({
    ok: true, message: 'Laptop: It loads version 2.\nCould not reach "Attic" on LAN or Cloud Fleet Relay.\nYou have changed notes.ts.',
  });
  // Home stands first in the list of devices and still comes last here, after both orders have
  // been answered.
  expect(order).toEqual(["Laptop", "Attic", "Home"]);
  expect(deviceFleetManager.getState().isPushingUpdate).toBe(false);
});
