import { randomUUID } from "node:crypto";
import type { GpuSlotAnswer, GpuSlotDemand } from "#common/operations/local-model-operations.ts";

/** So that a busy chat never keeps background work waiting for good. */
const starvingMs = 30_000;

/** A window of the studio, or a device that asks at its door. */
type Owner = object;

interface Waiter {
  demand: GpuSlotDemand;
  owner: Owner;
  since: number;
  answer(answer: GpuSlotAnswer): void;
}

interface Lease {
  id: string;
  requestId: string;
  owner: Owner;
  end: NodeJS.Timeout;
}

/** The one queue for this machine's graphics processor. Whoever holds the slot works alone. */
export class GpuSlotQueue {
  #waiters: Waiter[] = [];
  #lease: Lease | null = null;
  #freeSince = 0;

  acquire(demand: GpuSlotDemand, owner: Owner): Promise<GpuSlotAnswer> {
    return new Promise((answer) => {
      this.#waiters.push({ demand, owner, since: Date.now(), answer });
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

  /** Whoever stops his work ends none of another window's, or of a phone's. */
  evictAll(owner: Owner, reason: string): void {
    this.#refuse((waiter) => waiter.owner === owner, reason);
  }

  /** Takes back what it held or waited for. */
  leave(owner: Owner): void {
    this.evictAll(owner, "window_closed");
    if (this.#lease?.owner === owner) this.#endLease();
  }

  get idleMs(): number {
    return this.#lease ? 0 : Date.now() - this.#freeSince;
  }

  isUsedElsewhere(owner: Owner): boolean {
    return this.#lease !== null && this.#lease.owner !== owner;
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

    const { demand, owner, since, answer } = next;
    this.#waiters = this.#waiters.filter((waiter) => waiter !== next);
    const end = setTimeout(() => this.#endLease(), demand.leaseMaxHoldMs).unref();
    this.#lease = { id: randomUUID(), requestId: demand.requestId, owner, end };
    answer({ ok: true, leaseId: this.#lease.id, queueWaitMs: now - since, promotedByStarvation: next !== first });
  }
}
