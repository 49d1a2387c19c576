import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { FleetPeer } from "#common/operations/fleet-operations.ts";
import { loadHomeBasePairing } from "#models/home-base/home-base-pairing.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import type { FleetCore } from "./fleet-types.ts";

let peers: readonly FleetPeer[] = [];

/** The studios that let this device in. A phone knows one. */
export const knownPeers: FleetCore["peers"] = {
  tokenOf(deviceId) {
    const pairing = loadHomeBasePairing();
    return pairing?.studio?.id === deviceId ? pairing.fleetToken : (peers.find(({ device }) => device.id === deviceId)?.token ?? "");
  },
  async keep(peer) {
    peers = [...peers.filter(({ device }) => device.id !== peer.device.id), peer];
    await getShellBridge()?.fleetKeepPeer?.(peer);
    sendBroadcast("daravor_devices", "changed");
  },
};

/** Found in the network, where anybody can call himself anything: it hasn't let this one in. */
export function isStranger({ id, endpoint, isThisDevice }: FleetDevice): boolean {
  return !isThisDevice && endpoint.startsWith("http") && knownPeers.tokenOf(id) === "";
}

/** They stand among the owner's devices from the start. One that he has forgotten in another window goes. */
export async function readPeers(core: FleetCore): Promise<void> {
  const before = peers;
  peers = (await getShellBridge()?.fleetListPeers?.().catch(() => null)) ?? peers;
  const forgotten = before.map(({ device }) => device.id).filter((id) => !peers.some(({ device }) => device.id === id));
  if (forgotten.includes(core.getState().remoteControlTarget?.id ?? "")) core.manager.stopRemoteControl();
  if (forgotten.length > 0) core.update((state) => ({ activeDaraVorDevices: state.activeDaraVorDevices.filter(({ id, isThisDevice }) => isThisDevice || !forgotten.includes(id)) }));
  const isKnown = (id: string) => core.getState().activeDaraVorDevices.some((device) => device.id === id);
  const unlisted = peers.filter(({ device }) => !isKnown(device.id)).map(({ device }) => ({ ...device, status: "offline" as const }));
  if (unlisted.length > 0) core.update((state) => ({ activeDaraVorDevices: [...state.activeDaraVorDevices, ...unlisted] }));
  await Promise.all(core.getState().activeDaraVorDevices.filter(({ id, status }) => status === "offline" && peers.some(({ device }) => device.id === id)).map((device) => lookWhether(core, device)));
}

/** Each window has a state of its own, and only one looks for devices all the time. */
async function lookWhether(core: FleetCore, { id, endpoint }: FleetDevice): Promise<void> {
  const found = endpoint.startsWith("http") && (await getShellBridge()?.fleetFindPeerAt?.({ id, address: new URL(endpoint).origin }).catch(() => "silent"));
  if (found !== "there") return;
  core.update((state) => ({ activeDaraVorDevices: state.activeDaraVorDevices.map((device) => (device.id === id ? { ...device, status: "online" } : device)) }));
}
