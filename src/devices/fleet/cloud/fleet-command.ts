import { z } from "zod";

const text = z.string().optional().catch(undefined);

export const fleetCommandSchema = z.object({
  id: z.string().min(1),
  commandType: z.string(),
  payload: z.record(z.string(), z.unknown()).catch({}),
  fromDeviceId: text,
  fromDeviceName: text,
});
/** What another device has left for this one at the gateway. */
export type FleetCommand = z.infer<typeof fleetCommandSchema>;
