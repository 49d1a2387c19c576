import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

const workSchema = z.object({
  promptId: z.string(), deviceId: z.string(), sessionId: z.string(), replyId: z.string(), prompt: z.string(),
  /** It waits for a connection: what the device gets with it, beside what stands in its message. */
  unsent: z.object({ botId: z.string(), isPlanOnly: z.boolean(), asksFirst: z.boolean().optional(), projectId: z.string().optional() }).optional().catch(undefined),
});

/** What another device does for this one. */
export type RemoteWork = z.infer<typeof workSchema>;

/** Kept until its reply is there: phones close pages that nobody looks at. */
export const remoteWork = storedRecord<readonly RemoteWork[]>({ key: "daravor_remote_work_v1", schema: entriesOf(workSchema), initial: [] });

let stop = new AbortController();
/** The chats of this window that wait for another device, the latest last. */
let waitingChats: readonly string[] = [];

/** Gives back what ends it. */
export function waitForDevice(chatId: string): () => void {
  waitingChats = [...waitingChats, chatId];
  return () => (waitingChats = waitingChats.toSpliced(waitingChats.indexOf(chatId), 1));
}

export function chatWaitingForDevice(): string | null {
  return waitingChats.at(-1) ?? null;
}

export function isWaitingForDevice(chatId: string): boolean {
  return waitingChats.includes(chatId);
}

export function remoteWorkSignal(): AbortSignal {
  return stop.signal;
}

/** The owner has pressed Stop here: that ends it there. */
export function stopRemoteWork(): void {
  stop.abort();
  stop = new AbortController();
}
