import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const changesSchema = z.object({
  browserId: z.string().min(1),
  changedAt: z.number(),
  /** By key; null where the key was removed. */
  texts: z.record(z.string(), z.string().nullable()),
});
const lostSchema = z.object({
  browserId: z.string().min(1),
  /** The time of the last change that the browser still has; null when it has none. */
  lastChangeAt: z.number().nullable(),
});

/** Under these a browser keeps the task that it works on. */
export const taskInHandKeys = { trace: "daravor_inflight_task_v1", plan: "daravor_active_task_v1" };

/** A copy of what each browser's store holds for the page: settings, choices, the trace of the running task. */
export interface PageStoreOperations {
  pageStoreSave(changes: z.infer<typeof changesSchema>): Promise<void>;
  /** What was changed later. A browser that has none gets what the last used one had, but no task that is still in hand there. */
  pageStoreFindLost(request: z.infer<typeof lostSchema>): Promise<Record<string, string | null>>;
}

export const pageStoreArguments: ArgumentSchemas<PageStoreOperations> = {
  pageStoreSave: z.tuple([changesSchema]),
  pageStoreFindLost: z.tuple([lostSchema]),
};
