/*
 * Knocks at the last known addresses of the peers and at those heard in the network, then sorts
 * the doors that answer into peers and strangers. An id in an answer is only a claim: a door
 * counts as a peer's when it also proves that it knows the shared token.
 */
import { doorInfoSchema, doorPort, infoPath, type DoorInfo } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { FleetPeer } from "#common/operations/fleet-operations.ts";
import { askDoor } from "./ask-door.ts";
import { knowsToken } from "./shared-token.ts";

const longestName = 80;

interface Door {
  address: string;
  info: DoorInfo;
}

interface Search {
  ownId: string;
  peers: readonly FleetPeer[];
  /** Tells where doors may stand in this network. */
  listen: (onDoor: (address: string) => void) => Promise<void>;
}

/** The owner's other studios: those that let this one in, wherever they are now, and others whose door is open in this network. */
export async function findStudios({ ownId, peers, listen }: Search): Promise<{ peers: FleetDevice[]; strangers: FleetDevice[] }> {
  const knocks = new Map<string, Promise<Door | null>>();
  // The promise is stored at once, so an address that is named twice is knocked at once.
  const visit = (address: string) => void (knocks.has(address) || knocks.set(address, knock(address)));
  peers.forEach(({ device }) => visit(device.endpoint));
  await listen((address) => visit(`http://${address}:${doorPort}`));
  const doors = (await Promise.all(knocks.values())).filter((door) => door !== null);
  const known = await Promise.all(peers.map((peer) => findPeer(peer, doors)));
  // A studio with several addresses is listed once, by its first door: ids A, B, A keep the
  // indexes 0 and 1.
  const others = doors.filter(({ info }, index) =>
    info.deviceId !== ownId && !peers.some(({ device }) => device.id === info.deviceId) && doors.findIndex((door) => door.info.deviceId === info.deviceId) === index);
  return { peers: known, strangers: others.map((door) => deviceAt(door)) };
}

async function findPeer({ device, token }: FleetPeer, doors: readonly Door[]): Promise<FleetDevice> {
  const named = doors.filter(({ info }) => info.deviceId === device.id);
  const areIts = await Promise.all(named.map(({ address }) => knowsToken(address, token)));
  // With [false, true] this is the second door; with no true, indexOf gives -1 and the door is
  // undefined.
  const door = named[areIts.indexOf(true)];
  // A peer that isn't found stays in the list with its last known name and address.
  return door ? { ...device, ...deviceAt(door) } : { ...device, status: "offline" };
}

async function knock(address: string): Promise<Door | null> {
  const info = /^https?:/.test(address) ? await askDoor(address, infoPath, doorInfoSchema) : null;
  return info && { address, info };
}

function deviceAt({ address, info }: Door): FleetDevice {
  const { deviceId: id, deviceName, os, version: appVersion, buildTimestamp } = info;
  return { id, name: deviceName.slice(0, longestName), os, appVersion, buildTimestamp, ip: new URL(address).hostname, endpoint: address, isThisDevice: false, status: "online" };
}
