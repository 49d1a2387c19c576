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

interface Wait {
  chatId: string;
  stop: AbortController;
}

/** What this window waits for, the latest last. */
let waits: readonly Wait[] = [];

/** The signal tells that the owner has stopped it here, which ends it there. */
export function waitForDevice(chatId: string): { signal: AbortSignal; end: () => void } {
  const wait = { chatId, stop: new AbortController() };
  waits = [...waits, wait];
  return { signal: wait.stop.signal, end: () => (waits = waits.filter((other) => other !== wait)) };
}

export function chatWaitingForDevice(): string | null {
  return waits.at(-1)?.chatId ?? null;
}

export function isWaitingForDevice(chatId: string): boolean {
  return waits.some((wait) => wait.chatId === chatId);
}

/** Without a chat, that of all. */
export function stopRemoteWork(inChat = ""): void {
  for (const { chatId, stop } of waits) if (!inChat || chatId === inChat) stop.abort();
}
