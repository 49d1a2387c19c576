import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

export const pairedDeviceSchema = z.object({
  id: z.string(),
  name: z.string(),
  brand: z.string(),
  type: z.enum(["watch", "tv", "hub"]),
  connectionType: z.enum(["ble", "lan", "adb"]),
  ip: z.string().optional(),
  port: z.number().optional(),
  /** By which it can be woken. */
  mac: z.string().optional(),
  status: z.string(),
  lastSeen: z.number(),
});
/** Something at the owner's home that does what he says. */
export type PairedDevice = z.infer<typeof pairedDeviceSchema>;

/** What every installation begins with. Anybody can look it up, so it opens nothing: the owner chooses another one. */
export const shippedPin = "9746";
/** The brands that the studio works itself; all others answer by way of Home Assistant. */
export const workedBrands: readonly string[] = ["lg", "android_adb"];

const savedStateSchema = z.object({ pairedDevices: z.array(pairedDeviceSchema), devicePin: z.string().regex(/^\d{4,8}$/, "A PIN has four to eight digits.").optional() });
export const tvCommandSchema = z.looseObject({ brand: z.string(), ip: z.string(), command: z.string() });
/** `device`: its name or address. Where none is named, it is the television at `usualIp`, or the only one. */
export const handoffSchema = z.looseObject({
  title: z.string().optional(), speak: z.string().optional(), url: z.string().optional(), device: z.string().optional(), usualIp: z.string().optional(),
});

export interface FoundDevice {
  id: string;
  name: string;
  /** "android_adb" for one that is reached over ADB. */
  brand: string;
  type: "tv" | "hub";
  ip: string;
  port: number;
  mac?: string | undefined;
}

export const escalationAlertSchema = z.object({ id: z.string(), callerSummary: z.string(), channel: z.string(), createdAt: z.number() });
/** Somebody urgent has called. */
export type EscalationAlert = z.infer<typeof escalationAlertSchema>;

/** `isShown`: it stands on another device's screen now. */
export const activeHandoffSchema = z.looseObject({ isShown: z.boolean(), message: z.string(), createdAt: z.number() });
export type ActiveHandoff = z.infer<typeof activeHandoffSchema>;

export interface SmartDeviceHostState {
  pairedDevices: PairedDevice[];
  devicePin: string;
  lanIp: string;
  /** What a television opens to show what is handed to it. */
  lanTvUrl: string;
  /** Where a watch in the network reads the same. */
  lanWatchUrl: string;
  tunnelUrl: string | null;
  activeHandoff: ActiveHandoff | null;
  escalationAlerts: EscalationAlert[];
}

export interface SmartDeviceOperations {
  smartDeviceGetState(): Promise<SmartDeviceHostState>;
  smartDeviceSaveState(state: z.infer<typeof savedStateSchema>): Promise<void>;
  smartDeviceLanScan(): Promise<FoundDevice[]>;
  smartDeviceTvControl(command: z.infer<typeof tvCommandSchema>): Promise<{ ok: boolean; message: string }>;
  smartDeviceHandoff(handoff: z.infer<typeof handoffSchema>): Promise<ActiveHandoff>;
  smartDeviceTriggerEscalation(alert: { callerSummary: string; channel: string }): Promise<EscalationAlert>;
}

export const smartDeviceArguments: ArgumentSchemas<SmartDeviceOperations> = {
  smartDeviceGetState: z.tuple([]),
  smartDeviceSaveState: z.tuple([savedStateSchema]),
  smartDeviceLanScan: z.tuple([]),
  smartDeviceTvControl: z.tuple([tvCommandSchema]),
  smartDeviceHandoff: z.tuple([handoffSchema]),
  smartDeviceTriggerEscalation: z.tuple([z.object({ callerSummary: z.string(), channel: z.string() })]),
};
