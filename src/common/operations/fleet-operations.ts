import { z } from "zod";
import { fleetDeviceSchema, type FleetDevice, type FleetMasterAccount, type GoogleProfileDevice } from "../fleet/fleet-device.ts";
import type { DoorKey, PairAnswer, PeerPath } from "../fleet/door-protocol.ts";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const idSchema = z.object({ id: z.string() });
const nameSchema = z.object({ name: z.string().trim().min(1).max(80) });
const remoteBotSchema = z.object({ endpoint: z.string(), botId: z.string(), botName: z.string(), botIcon: z.string() });
const peerSchema = z.object({ device: fleetDeviceSchema, token: z.string() });
const pairWithSchema = z.object({ address: z.url({ protocol: /^https?$/ }), code: z.string().max(100) });
const peerPlaceSchema = z.object({ id: z.string(), address: z.url({ protocol: /^https?$/ }) });
const serveSchema = z.object({
  isServing: z.boolean(),
  /** The one that the owner has chosen for this computer: his phone thinks with it, too. */
  localModel: z.object({ name: z.string(), contextTokens: z.number().int().positive() }).optional(),
});
const peerAnswerSchema = z.object({
  requestId: z.string(),
  /** One line of JSON. */
  part: z.unknown(),
  isLast: z.boolean(),
});

/** The host doesn't know which bot is active. */
export type ShellFleetAccount = Omit<FleetMasterAccount, "activeBotId" | "activeBotName" | "activeBotIcon">;

/** A device that the owner has let in. */
export interface PairedFleetDevice {
  id: string;
  name: string;
  addedAt: number;
  /** 0 until it came for the first time. */
  lastSeenAt: number;
  isConnected: boolean;
}

/** How the owner lets one more device in. Good for one device, a few minutes and a few wrong codes. */
export interface DoorPairing {
  /** What the picture says: an address with the secret behind its "#". */
  url: string;
  /** To be typed where no camera is; "" after too many wrong ones. */
  code: string;
  expiresAt: number;
}

/** Another studio that lets this one in. */
export interface FleetPeer {
  device: FleetDevice;
  /** What it knows this studio by. */
  token: string;
}

/** The studio's second door, for the owner's other devices. */
export interface FleetDoorState {
  isOpen: boolean;
  /** Where it stands; empty while it is closed, or where there is no network. */
  addresses: string[];
  /** Why it couldn't open everywhere. */
  problem: string;
  /** A public https address of the door, another one with each start. `url` is "" while there is none. */
  tunnel: { canOpen: boolean; url: string };
  pairing: DoorPairing | null;
  devices: PairedFleetDevice[];
}

/** This machine's own door, as others reach it. */
export interface DoorEndpoints {
  primaryLanIp: string;
  port: number;
  tunnelUrl: string | null;
  tailscaleUrls: string[];
  lanUrls: string[];
}

/** What another device asks of this studio's page. */
export interface PeerRequest {
  requestId: string;
  /** As the owner has let it in. */
  device: { id: string; name: string };
  method: string;
  path: PeerPath;
  body: unknown;
}

export interface FleetOperations {
  fleetGoogleStatus(): Promise<Outcome<{ masterAccount: ShellFleetAccount }>>;
  /** The owner's e-mail names him to the gateway; the host makes the token. */
  fleetGoogleLogin(request: { email: string }): Promise<Outcome<{ masterAccount: ShellFleetAccount }>>;
  fleetGoogleLogout(): Promise<{ masterAccount: ShellFleetAccount }>;
  fleetUpdateLocalNode(request: { deviceName: string }): Promise<{ masterAccount: ShellFleetAccount }>;
  gpuBridgeGetEndpoints(): Promise<DoorEndpoints>;
  /** Looks for the owner's other studios in the local network. The list holds this installation too. */
  fleetDiscoverDevices(request: { forceScrape: boolean }): Promise<Outcome<{
    activeDaraVorDevices: FleetDevice[]; googleAccountDevices: GoogleProfileDevice[]; masterAccount: ShellFleetAccount;
  }>>;
  fleetActivateRemoteBot(bot: z.infer<typeof remoteBotSchema>): Promise<Outcome>;

  /** Lets this studio in at another one, which has to know the code that it shows as well. */
  fleetPairWith(request: z.infer<typeof pairWithSchema>): Promise<Outcome<{ paired: PairAnswer }>>;
  /** Whether the studio that let this one in stands at the address. "removed": a door is there that doesn't know this one. */
  fleetFindPeerAt(request: z.infer<typeof peerPlaceSchema>): Promise<"there" | "removed" | "silent">;
  fleetListPeers(): Promise<FleetPeer[]>;
  fleetKeepPeer(peer: z.infer<typeof peerSchema>): Promise<void>;
  fleetForgetPeer(request: { id: string }): Promise<void>;

  fleetDoorState(): Promise<FleetDoorState>;
  fleetSetDoor(request: { isOpen: boolean }): Promise<Outcome<{ door: FleetDoorState }>>;
  /** Opens the door if need be. Fails where the program for it is missing. */
  fleetSetTunnel(request: { isOpen: boolean }): Promise<Outcome<{ door: FleetDoorState }>>;
  /** Opens the door if need be, and takes the place of an earlier pairing. */
  fleetStartPairing(): Promise<Outcome<{ door: FleetDoorState }>>;
  fleetStopPairing(): Promise<void>;
  /** Lets another studio in, which gets the key, and stands among the devices by this id. Null while the door is closed. */
  fleetLetStudioIn(request: { name: string }): Promise<{ id: string; key: DoorKey } | null>;
  fleetRenameDevice(request: { id: string; name: string }): Promise<void>;
  /** Its token is worth nothing from then on. */
  fleetRemoveDevice(request: { id: string }): Promise<void>;

  /** This window answers what other devices ask, until it closes or says that it doesn't any more. It may be called again with another model. */
  fleetServePeers(request: z.infer<typeof serveSchema>): Promise<void>;
  /** False when the device has hung up. */
  fleetAnswerPeer(answer: z.infer<typeof peerAnswerSchema>): Promise<boolean>;
  /** A small picture of what this computer shows; of the page that the agent works in where there is no screen. */
  fleetTakeScreen(): Promise<Outcome<{ dataUrl: string }>>;
}

export interface FleetEvents {
  /** After every change at the door. */
  onFleetDoorChange: FleetDoorState;
  /** To the window that serves. */
  onFleetPeerRequest: PeerRequest;
  /** The device has hung up before its answer was complete. */
  onFleetPeerGone: { requestId: string };
}

export const fleetArguments: ArgumentSchemas<FleetOperations> = {
  fleetGoogleStatus: z.tuple([]),
  fleetGoogleLogin: z.tuple([z.object({ email: z.string().trim().toLowerCase().regex(/^[^\s@]+@[^\s@]+$/, "This is no e-mail address.") })]),
  fleetGoogleLogout: z.tuple([]),
  fleetUpdateLocalNode: z.tuple([z.object({ deviceName: z.string().trim().min(1).max(80) })]),
  gpuBridgeGetEndpoints: z.tuple([]),
  fleetDiscoverDevices: z.tuple([z.object({ forceScrape: z.boolean() })]),
  fleetActivateRemoteBot: z.tuple([remoteBotSchema]),
  fleetPairWith: z.tuple([pairWithSchema]),
  fleetFindPeerAt: z.tuple([peerPlaceSchema]),
  fleetListPeers: z.tuple([]),
  fleetKeepPeer: z.tuple([peerSchema]),
  fleetForgetPeer: z.tuple([idSchema]),
  fleetDoorState: z.tuple([]),
  fleetSetDoor: z.tuple([z.object({ isOpen: z.boolean() })]),
  fleetSetTunnel: z.tuple([z.object({ isOpen: z.boolean() })]),
  fleetStartPairing: z.tuple([]),
  fleetStopPairing: z.tuple([]),
  fleetLetStudioIn: z.tuple([nameSchema]),
  fleetRenameDevice: z.tuple([idSchema.extend(nameSchema.shape)]),
  fleetRemoveDevice: z.tuple([idSchema]),
  fleetServePeers: z.tuple([serveSchema]),
  fleetAnswerPeer: z.tuple([peerAnswerSchema]),
  fleetTakeScreen: z.tuple([]),
};
