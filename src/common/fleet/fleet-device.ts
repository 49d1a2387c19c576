import { z } from "zod";

const text = z.string();
const optionalText = z.string().optional();

/** An installation of the studio that belongs to the owner: one of his computers, or his phone. */
export const fleetDeviceSchema = z.object({
  id: text,
  name: text,
  /** "windows", "linux", "macos", "android" or "ios". */
  os: text,
  appVersion: text,
  buildTimestamp: z.number(),
  /** Its address in the local network; 127.0.0.1 while it doesn't know one. */
  ip: text,
  /** Where its door stands, or "cloud://" and its id where only the gateway reaches it. */
  endpoint: text,
  tunnelUrl: optionalText,
  email: optionalText,
  activeBotId: optionalText,
  activeBotName: optionalText,
  activeBotIcon: optionalText,
  isThisDevice: z.boolean(),
  status: z.enum(["online", "offline"]),
});
export type FleetDevice = z.infer<typeof fleetDeviceSchema>;

/** A device of the owner's account that may not have the studio yet. */
export const googleProfileDeviceSchema = z.object({
  id: text, name: optionalText, os: optionalText, ip: optionalText, deviceCategory: optionalText, category: optionalText, lastActive: optionalText,
});
export type GoogleProfileDevice = z.infer<typeof googleProfileDeviceSchema>;

/** The owner as the fleet knows him, and this installation. */
export interface FleetMasterAccount {
  deviceId: string;
  deviceName: string;
  os: string;
  signedIn: boolean;
  email: string;
  /** Proves to the gateway that this installation is one of his. */
  fleetToken: string;
  name: string;
  avatarUrl: string;
  activeBotId: string;
  activeBotName: string;
  activeBotIcon: string;
  discoveredGoogleDevices?: GoogleProfileDevice[];
}
