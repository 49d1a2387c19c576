// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import { deviceFleetManager, fleetCore } from "#devices/fleet/device-fleet-manager.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { pushActiveBotToRemote } from "./remote-view-controls.ts";

it("sends the owner's bot to the device, not that device's own, which stands here meanwhile", async () => {
  // Needs two bots with different ids in the manager's first state, one for each side; the empty
  // defaults only satisfy the types.
  const [mine = "", theirs = ""] = botManager.getState().bots.map(({ id }) => id);
  // Switching bots isn't awaited by those who start it, so this asks again until the bot is the
  // active one.
  const stands = (bot: string) => vi.waitFor(() => expect(botManager.getActiveBot()?.id).toBe(bot));
  const sent: unknown[] = [];
  // Every request gets the same good answer, and only bodies sent to the bot settings are kept, so
  // other calls of the fleet don't disturb the count.
  vi.stubGlobal("fetch", async (address: string, { body }: RequestInit = {}) => {
    if (address.endsWith("remote-bot-config") && body) sent.push(JSON.parse(String(body)));
    return Response.json({ ok: true, isRefused: false });
  });
  await botManager.selectBot(mine, undefined, true);
  // A picture left from another device, to see that starting clears it at once, before anything is
  // awaited.
  fleetCore.update({ remoteScreenDataUrl: "data:image/png,another device" });
  deviceFleetManager.startRemoteControl({
    id: "laptop", name: "Laptop", os: "linux", appVersion: "", buildTimestamp: 0, ip: "192.168.1.20", endpoint: "http://192.168.1.20:47821",
    isThisDevice: false, status: "online", activeBotId: theirs,
  } satisfies FleetDevice);
  expect(deviceFleetManager.getState().remoteScreenDataUrl).toBeUndefined();
  await stands(theirs);

  await pushActiveBotToRemote();
  // At this point the active bot here is theirs, so sending simply the active one would fail here.
  expect(sent).toMatchObject([{ config: { activeBotId: mine } }]);
  await stands(mine);
  expect(deviceFleetManager.getState().remoteControlTarget?.activeBotId).toBe(mine);
  // The manager is shared, so the work is ended and no target is left behind.
  deviceFleetManager.stopRemoteControl();
});
