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
  status: z.string(),
  lastSeen: z.number(),
});
/** Something at the owner's home that does what he says. */
export type PairedDevice = z.infer<typeof pairedDeviceSchema>;

const savedStateSchema = z.object({ pairedDevices: z.array(pairedDeviceSchema), devicePin: z.string().optional() });
const tvCommandSchema = z.looseObject({ brand: z.string(), ip: z.string(), command: z.string() });
const handoffSchema = z.looseObject({ title: z.string().optional(), speak: z.string().optional() });

export interface FoundDevice {
  id: string;
  name: string;
  /** "android_adb" for one that is reached over ADB. */
  brand: string;
  type: "tv" | "hub";
  ip: string;
  port: number;
}

export interface EscalationAlert {
  id: string;
  callerSummary: string;
  channel: string;
  createdAt: number;
}

export interface SmartDeviceOperations {
  smartDeviceGetState(): Promise<z.infer<typeof savedStateSchema> & { lanIp: string }>;
  smartDeviceSaveState(state: z.infer<typeof savedStateSchema>): Promise<void>;
  smartDeviceLanScan(): Promise<FoundDevice[]>;
  smartDeviceTvControl(command: z.infer<typeof tvCommandSchema>): Promise<{ ok: boolean; message: string }>;
  smartDeviceHandoff(handoff: z.infer<typeof handoffSchema>): Promise<Record<string, unknown>>;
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
