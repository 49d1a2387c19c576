// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { saveHomeBasePairing } from "#models/home-base/home-base-pairing.ts";
import { isMainWindow } from "#platform/windows/main-window.ts";
import { startDevices } from "../../start-devices.ts";
import { deviceFleetManager } from "../device-fleet-manager.ts";
import { whenControlStands } from "./kept-control.ts";

it("holds what a phone sends until its computer can get it, in each of its windows", async () => {
  vi.stubGlobal("fetch", async () => Response.json({ ok: true }));
  // With this pairing the device counts as a paired phone, so `whenControlStands` waits even in a
  // window that isn't the main one.
  saveHomeBasePairing({
    fleetToken: "t", deviceId: "phone", deviceName: "Phone", lanUrls: [], tailscaleUrls: [], tunnelUrl: null, studio: { id: "tower", name: "Tower", os: "linux", appVersion: "" },
  });
  // Asked before the start, as an early prompt would be. The target is read only once the wait is
  // over: a wait that let go too soon would give undefined here.
  const sent = whenControlStands().then(() => deviceFleetManager.getState().remoteControlTarget?.id);
  const stop = startDevices();
  expect(deviceFleetManager.getState().remoteControlTarget).toBeUndefined();
  // The false rules out the other ground for waiting, a main window with a stored target.
  expect([await sent, isMainWindow()]).toEqual(["tower", false]);
  deviceFleetManager.stopRemoteControl();
  stop();
});
