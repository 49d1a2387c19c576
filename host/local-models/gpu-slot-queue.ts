import { randomUUID } from "node:crypto";
import type { GpuSlotAnswer, GpuSlotDemand } from "#common/operations/local-model-operations.ts";
import type { PageWindow } from "../operations/operation-family.ts";

/** So that a busy chat never keeps background work waiting for good. */
const starvingMs = 30_000;

interface Waiter {
  demand: GpuSlotDemand;
  window: PageWindow;
  since: number;
  answer(answer: GpuSlotAnswer): void;
}

interface Lease {
  id: string;
  requestId: string;
  window: PageWindow;
  end: NodeJS.Timeout;
}

/** The one queue for this machine's graphics processor. Whoever holds the slot works alone. */
export class GpuSlotQueue {
  #waiters: Waiter[] = [];
  #lease: Lease | null = null;
  #freeSince = 0;

  acquire(demand: GpuSlotDemand, window: PageWindow): Promise<GpuSlotAnswer> {
    return new Promise((answer) => {
      this.#waiters.push({ demand, window, since: Date.now(), answer });
      this.#grantNext();
    });
  }

  release(leaseId: string): void {
    if (this.#lease?.id === leaseId) this.#endLease();
  }

  cancel(requestId: string, reason: string): void {
    this.#refuse(({ demand }) => demand.requestId === requestId, reason);
    if (this.#lease?.requestId === requestId) this.#endLease();
  }

  evictAll(reason: string): void {
    this.#refuse(() => true, reason);
  }

  /** Takes back what a closed window held or waited for. */
  leave(window: PageWindow): void {
    this.#refuse((waiter) => waiter.window === window, "window_closed");
    if (this.#lease?.window === window) this.#endLease();
  }

  get idleMs(): number {
    return this.#lease ? 0 : Date.now() - this.#freeSince;
  }

  isUsedElsewhere(window: PageWindow): boolean {
    return this.#lease !== null && this.#lease.window !== window;
  }

  #refuse(isMeant: (waiter: Waiter) => boolean, reason: string): void {
    const refused = this.#waiters.filter(isMeant);
    this.#waiters = this.#waiters.filter((waiter) => !refused.includes(waiter));
    for (const { since, answer } of refused) answer({ ok: false, reason, queueWaitMs: Date.now() - since });
  }

  #endLease(): void {
    clearTimeout(this.#lease?.end);
    this.#lease = null;
    this.#freeSince = Date.now();
    this.#grantNext();
  }

  #grantNext(): void {
    if (this.#lease) return;
    const now = Date.now();
    const first = this.#waiters.find(({ demand }) => demand.priority === "P1") ?? this.#waiters[0];
    const starving = this.#waiters.find(({ since }) => now - since >= starvingMs);
    const next = starving ?? first;
    if (!next) return;

    const { demand, window, since, answer } = next;
    this.#waiters = this.#waiters.filter((waiter) => waiter !== next);
    const end = setTimeout(() => this.#endLease(), demand.leaseMaxHoldMs).unref();
    this.#lease = { id: randomUUID(), requestId: demand.requestId, window, end };
    answer({ ok: true, leaseId: this.#lease.id, queueWaitMs: now - since, promotedByStarvation: next !== first });
  }
}
