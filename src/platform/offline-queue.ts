import { z } from "zod";
import { storedList } from "./storage/stored-list.ts";

const offlineItemSchema = z.object({
  id: z.string(),
  /** Says who can send it. */
  kind: z.string(),
  payload: z.unknown(),
  queuedAt: z.number(),
});

export type OfflineItem = z.infer<typeof offlineItemSchema>;

/**
 * What waits for the connection. When it is back, "quendrel-flush-offline-queue" hands the items out;
 * whoever has sent one takes it out of the list, so that nothing is lost that nobody could send.
 */
export const offlineQueue = storedList({
  key: "daravor_offline_queue_v1",
  schema: offlineItemSchema,
  idOf: (item) => item.id,
  compare: (one, other) => one.queuedAt - other.queuedAt,
});
