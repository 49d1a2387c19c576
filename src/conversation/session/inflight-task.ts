import { z } from "zod";
import { taskInHandKeys } from "#common/operations/page-store-operations.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { windowStore } from "#platform/storage/window-store.ts";
import { windowId } from "#platform/windows/broadcast.ts";

const inflightTaskSchema = z.object({
  sessionId: z.string(),
  completedSteps: z.number(),
  originalPrompt: z.string(),
  /** What the owner himself has typed for it. */
  ownersWords: z.string().optional(),
  hasTyped: z.boolean().optional(),
  /** The address that the browser showed as he sent it. */
  page: z.string().optional(),
  /** One line on the last step that was done. */
  lastActionSummary: z.string().optional(),
  currentUrl: z.string().optional(),
  /** The message of the coding program that asked for it. */
  bridgeTaskId: z.string().optional(),
  /** What the owner has read of a prompt that isn't his. */
  label: z.string().optional(),
  /** The message that was being written. */
  replyId: z.string().optional(),
  /** The window that is at it. */
  windowId: z.string().optional(),
});

/** The trace of a running task, from which it can go on after a crash. */
export type InflightTaskRecord = z.infer<typeof inflightTaskSchema>;

/** Null while no task runs. */
export const inflightTask = storedRecord<InflightTaskRecord | null>({
  key: taskInHandKeys.trace,
  schema: inflightTaskSchema.nullable(),
  initial: null,
});

const ownKey = "daravor_own_inflight_task_v1";

export function noteInflightTask(trace: InflightTaskRecord): void {
  const task = { ...trace, windowId };
  inflightTask.update(() => task);
  windowStore.write(ownKey, JSON.stringify(task));
}

/** What this window was at when it was loaded anew. Another one at work has left its own trace in the shared place since. */
export function ownInflightTask(): InflightTaskRecord | null {
  return windowStore.readJson(ownKey, inflightTaskSchema) ?? null;
}

export function forgetOwnInflightTask(sessionId: string): void {
  if (ownInflightTask()?.sessionId === sessionId) windowStore.write(ownKey, "null");
}

/** Leaves the trace of another window's task. */
export function forgetInflightTask(sessionId: string): void {
  forgetOwnInflightTask(sessionId);
  inflightTask.update((task) => (task?.sessionId === sessionId ? null : task));
}
