/*
 * Runs one long scenario with two studios, PC and Laptop, whose doors are opened through the test
 * helper. The steps build on each other: the PC finds the laptop, keeps it as a peer, loses it,
 * isn't taken in by an impostor, and finds it again elsewhere.
 */
import { afterEach, expect, it } from "vitest";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { anyAddress, DoorForTests } from "../../../tests/world/studio-door.ts";

const open: DoorForTests[] = [];
const studio = async (name: string) => {
  const started = new DoorForTests(name);
  open.push(started);
  await started.door.setOpen(true);
  return started;
};
afterEach(async () => {
  // splice empties the list while closing, so nothing is closed twice.
  await Promise.all(open.splice(0).map((started) => started.close()));
});

it("finds the owner's studios, and follows one to its next address and name only when it knows its token", async () => {
  const [pc, laptop] = await Promise.all([studio("PC"), studio("Laptop")]);
  const find = async () => {
    const startedAt = performance.now();
    const devices = await pc.door.findDevices();
    // It takes 1.4 seconds, and longer on a busy machine.
    expect(performance.now() - startedAt).toBeLessThan(5000);
    // Other studios in the same network may be found too; only these two count.
    return devices.filter(({ id }) => [pc, laptop].some(({ identity }) => identity.get().deviceId === id));
  };
  // Calculated at each call, since the laptop's name and host change on the way.
  const laptopNow = () => ({ name: laptop.identity.get().deviceName, endpoint: `http://${laptop.host}`, status: "online" });
  expect(await find()).toMatchObject([{ name: "PC", isThisDevice: true }, laptopNow()]);

  const { token, studio: { deviceId } } = await laptop.pair("PC");
  const [, device] = await find();
  await pc.identity.keepPeer({ device: device as FleetDevice, token });
  const earlier = laptop.addresses;
  await laptop.door.setOpen(false);
  expect(await find()).toMatchObject([{ name: "PC" }, { name: "Laptop", status: "offline" }]);

  // Somebody else in the network takes its name, and its old address.
  const thief = new DoorForTests("Laptop");
  open.push(thief);
  thief.addresses = earlier;
  // It claims the laptop's id but has no peers, so it can't prove that it knows the token.
  thief.identity.get = () => ({ deviceId, deviceName: "Laptop", email: "", isDoorOpen: true, peers: [] });
  await thief.door.setOpen(true);
  expect(await find()).toMatchObject([{ name: "PC" }, { name: "Laptop", status: "offline" }]);

  laptop.addresses = [anyAddress()];
  laptop.identity.change({ deviceName: "Büro" });
  await laptop.door.setOpen(true);
  expect(await find()).toMatchObject([{ name: "PC" }, laptopNow()]);
  // The search has also stored the new name and address with the peer.
  expect(pc.identity.get().peers).toMatchObject([laptopNow()]);
});
