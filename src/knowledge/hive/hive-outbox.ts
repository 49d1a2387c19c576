import { z } from "zod";
import { createId } from "#common/ids.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { hiveBreaker } from "./hive-breaker.ts";
import { hiveFetch } from "./hive-client.ts";
import type { HiveOutboxItem, HivePublication } from "./hive-types.ts";

interface FlushResult {
  flushed: number;
  remaining: number;
}

const mostItems = 150;
const mostAtOnce = 25;
const batchMs = 4_500;

const itemSchema = z.object({
  id: z.string(), dedupeKey: z.string(), type: z.enum(["playbook", "code_blueprint"]), payload: z.looseObject({}), queuedAt: z.string(),
});
const answerSchema = z.object({ ok: z.literal(true), acceptedIds: z.array(z.string()) });

/** What waits for the exchange. All windows share it. */
const outbox = storedList<HiveOutboxItem>({
  key: "vyra_hive_web_fallback_outbox_v1",
  schema: z.custom<HiveOutboxItem>((item) => itemSchema.safeParse(item).success),
  idOf: ({ id }) => id,
  compare: (one, other) => Date.parse(one.queuedAt) - Date.parse(other.queuedAt),
});
let isFlushing = false;

export function enqueueHiveOutboxItem(item: HivePublication & { dedupeKey: string }): void {
  const now = Date.now();
  const queued = { ...item, id: createId("web_outbox"), attempts: 0, nextRetryAt: now, queuedAt: new Date(now).toISOString() };
  outbox.update((items) => [...items.filter(({ dedupeKey }) => dedupeKey !== item.dedupeKey), queued].slice(-mostItems));
  countWaiting();
}

/** The exchange has got a newer one, whose place the old one would take. */
export function dropHiveOutboxItem(droppedKey: string): void {
  if (!outbox.getState().some(({ dedupeKey }) => dedupeKey === droppedKey)) return;
  outbox.update((items) => items.filter(({ dedupeKey }) => dedupeKey !== droppedKey));
  countWaiting();
}

/** What the owner has had forgotten isn't told to others any more. */
export function emptyHiveOutbox(): void {
  outbox.update(() => []);
  countWaiting();
}

/** Sends what waits, unless the exchange takes no more of it. One window does so at a time: the others would send the same. */
export async function flushHiveOutbox(): Promise<FlushResult> {
  const nothing = { flushed: 0, remaining: countWaiting() };
  if (isFlushing || hiveBreaker.isOffline() || nothing.remaining === 0) return nothing;
  isFlushing = true;
  try {
    // Missing on addresses that the browser doesn't hold for secure.
    if (!navigator.locks) return await sendAll();
    return await navigator.locks.request("daravor_hive_outbox", { ifAvailable: true }, (lock) => (lock ? sendAll() : nothing));
  } finally {
    isFlushing = false;
  }
}

async function sendAll(): Promise<FlushResult> {
  let flushed = 0;
  // What the exchange refuses waits on, and holds up nothing behind it.
  const offered = new Set<string>();
  for (;;) {
    const items = outbox.getState().filter(({ id, nextRetryAt = 0 }) => nextRetryAt <= Date.now() && !offered.has(id)).slice(0, mostAtOnce);
    const accepted = items.length > 0 ? await send(items) : null;
    if (!accepted) return { flushed, remaining: countWaiting() };
    for (const { id } of items) offered.add(id);
    flushed += items.filter(({ id }) => accepted.has(id)).length;
    // What was queued meanwhile stays.
    if (accepted.size > 0) outbox.update((now) => now.filter(({ id }) => !accepted.has(id)));
  }
}

/** The ids of those that the exchange has accepted; null when it takes none at all. */
async function send(items: readonly HiveOutboxItem[]): Promise<ReadonlySet<string> | null> {
  const call = { method: "POST", body: JSON.stringify({ items }) } as const;
  const reply = answerSchema.safeParse(await hiveFetch("/api/hive/publish-batch", call, { timeoutMs: batchMs, bypassCircuitBreaker: true }));
  return reply.success ? new Set(reply.data.acceptedIds) : null;
}

/** Another window may queue or send what waits. Gives back what ends that. */
export function followOutbox(): () => void {
  countWaiting();
  return outbox.subscribe(() => void countWaiting());
}

function countWaiting(): number {
  const { length } = outbox.getState();
  hiveBreaker.setPendingOutboxCount(length);
  return length;
}
