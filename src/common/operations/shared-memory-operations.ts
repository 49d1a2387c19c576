import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const swarmNoteSchema = z.object({
  fromAgent: z.string(),
  toAgent: z.string(),
  content: z.string(),
  category: z.string(),
});
export const swarmMessageSchema = swarmNoteSchema.extend({ id: z.string(), timestamp: z.number() });
export const deadRouteSchema = z.object({ rawUrl: z.string(), reason: z.string(), fallbackUrl: z.string(), companyEntityId: z.string().optional() });

export const longestSwarmBoard = 60;

export type SwarmNote = z.infer<typeof swarmNoteSchema>;
/** A note from one bot or role to another. */
export type SwarmMessage = z.infer<typeof swarmMessageSchema>;

/** What the host keeps for all the owner's browsers. Without it the page's own store does. */
export interface SharedMemoryOperations {
  swarmGetState(): Promise<{ bridgeMessages?: SwarmMessage[] }>;
  swarmPostBridgeMessage(note: SwarmNote): Promise<unknown>;
  /** Tells the other browsers. Each keeps such pages itself. */
  recordKnown404Route(route: z.infer<typeof deadRouteSchema>): Promise<unknown>;
}

export const sharedMemoryArguments: ArgumentSchemas<SharedMemoryOperations> = {
  swarmGetState: z.tuple([]),
  swarmPostBridgeMessage: z.tuple([swarmNoteSchema]),
  recordKnown404Route: z.tuple([deadRouteSchema]),
};
