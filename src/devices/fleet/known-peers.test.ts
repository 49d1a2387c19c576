// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { FleetPeer } from "#common/operations/fleet-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { deviceFleetManager } from "./device-fleet-manager.ts";
import { isStranger } from "./known-peers.ts";
import { startFleet } from "./start-fleet.ts";

it("knows the computers that the owner connects and forgets in another window", async () => {
  const device = {
    id: "tower", name: "Tower", os: "linux", appVersion: "2.0.0", buildTimestamp: 0, ip: "10.0.0.2", endpoint: "http://10.0.0.2:47821", isThisDevice: false, status: "online",
  } as const;
  let peers: FleetPeer[] = [];
  setShellBridge({ fleetListPeers: async () => peers } as Partial<ShellBridge> as ShellBridge);
  const stop = startFleet();
  const others = () => deviceFleetManager.getState().activeDaraVorDevices.filter((one) => !one.isThisDevice && !isStranger(one)).map(({ name }) => name);
  for (const [kept, names] of [[[{ device, token: "t" }], ["Tower"]], [[], []]] as const) {
    peers = [...kept];
    sendBroadcast("daravor_devices", "changed");
    await vi.waitFor(() => expect(others()).toEqual(names));
  }
  stop();
  setShellBridge(null);
});
