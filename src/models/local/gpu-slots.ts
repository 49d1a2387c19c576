import { createId } from "#common/ids.ts";
import type { GpuPriority, GpuSlotAnswer, GpuSlotDemand } from "#common/operations/local-model-operations.ts";
import { getShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { WorkflowRole } from "./host-profile.ts";
import { defaultOllamaAddress } from "./ollama-server.ts";

export interface GpuSlotRequest {
  priority?: GpuPriority;
  /** Ends the wait. Work that runs already must watch it by itself. */
  signal?: AbortSignal;
  callerLabel?: string;
  botId?: string;
  workflowRole?: WorkflowRole;
  leaseMaxHoldMs?: number;
  preferredWorkerId?: string;
}

export interface GpuSlotLease {
  leaseId: string;
  requestId: string;
  priority: GpuPriority;
  queueWaitMs: number;
  promotedByStarvation: boolean;
  computeLane: string;
  lane3Endpoint?: string;
  assignedWorkerId: string;
  assignedEndpoint: string;
  cudaVisibleDevices: string;
}

/** For work whose end can't be foreseen: a large model is loaded first, and may write for long. */
export const longestGpuWorkMs = 30 * 60_000;

/** The work never ran. */
export class GpuSlotError extends Error {
  readonly reason: string;
  readonly queueWaitMs: number;

  constructor(reason: string, queueWaitMs: number) {
    super("The graphics processor is busy with other work. Try again in a moment.");
    this.reason = reason;
    this.queueWaitMs = queueWaitMs;
  }
}

type AcquiringShell = ShellBridge & Required<Pick<ShellBridge, "gpuAcquireSlot">>;

/** Runs the work when the graphics processor is free for it. Rejects with a `GpuSlotError` or the work's own failure. */
export async function withGpuSlot<Result>(
  request: GpuSlotRequest,
  work: (lease: GpuSlotLease) => Promise<Result>,
): Promise<Result> {
  const { signal, ...wishes } = request;
  if (signal?.aborted) throw new GpuSlotError("signal_already_aborted", 0);
  const demand: GpuSlotDemand = {
    requestId: createId("rgpu", 6),
    priority: wishes.priority ?? "P1",
    callerLabel: wishes.callerLabel ?? "renderer_local_gpu",
    botId: wishes.botId ?? "default_bot",
    workflowRole: wishes.workflowRole ?? "daily_multimodal",
    leaseMaxHoldMs: wishes.leaseMaxHoldMs ?? 90_000,
    preferredWorkerId: wishes.preferredWorkerId,
  };
  const shell = getShellBridge();
  if (!canAcquire(shell)) return withPageSlot(demand, signal, work);
  demanded.add(demand.requestId);
  return withShellSlot(shell, demand, signal, work).finally(() => demanded.delete(demand.requestId));
}

/** What this page holds of the shell's slots, or waits for. */
const demanded = new Set<string>();

/** For a page that closes: the shell would keep its slot for a while, as if only the connection were lost. */
export function leaveGpuSlots(): void {
  for (const requestId of demanded) void getShellBridge()?.gpuCancelWaiter?.({ requestId, reason: "window_closed" }).catch(() => {});
}

/** For how long nobody has worked on the graphics processor, as far as this page can tell. */
export async function gpuIdleMs(): Promise<number> {
  return (await getShellBridge()?.gpuGetIdleMs?.().catch(() => null)) ?? pageQueue.idleMs;
}

function canAcquire(shell: ShellBridge | null): shell is AcquiringShell {
  return shell?.gpuAcquireSlot !== undefined;
}

async function withShellSlot<Result>(
  shell: AcquiringShell,
  demand: GpuSlotDemand,
  signal: AbortSignal | undefined,
  work: (lease: GpuSlotLease) => Promise<Result>,
): Promise<Result> {
  const { requestId } = demand;
  const cancel = () => void shell.gpuCancelWaiter?.({ requestId, reason: "user_abort_signal" }).catch(() => {});
  signal?.addEventListener("abort", cancel, { once: true });
  const answer = await shell.gpuAcquireSlot(demand).catch((): GpuSlotAnswer => {
    // The slot may have been granted to an answer that never arrived.
    cancel();
    return { ok: false };
  });
  signal?.removeEventListener("abort", cancel);

  const { ok, leaseId, reason, queueWaitMs = 0 } = answer;
  if (!ok || !leaseId) throw new GpuSlotError(reason || "slot_not_granted", queueWaitMs);
  const release = (why: string) => void shell.gpuReleaseSlot?.({ leaseId, reason: why }).catch(() => {});
  if (signal?.aborted) {
    release("aborted_on_grant_race");
    throw new GpuSlotError("aborted_on_grant_race", queueWaitMs);
  }
  try {
    return await work(leaseOf(demand, leaseId, answer));
  } finally {
    release("work_finally");
  }
}

async function withPageSlot<Result>(
  demand: GpuSlotDemand,
  signal: AbortSignal | undefined,
  work: (lease: GpuSlotLease) => Promise<Result>,
): Promise<Result> {
  const { isGranted, queueWaitMs } = await pageQueue.take(demand.priority, signal);
  if (!isGranted) throw new GpuSlotError("aborted_in_queue", queueWaitMs);
  try {
    return await work(leaseOf(demand, demand.requestId, { ok: true, queueWaitMs }));
  } finally {
    pageQueue.giveBack();
  }
}

function leaseOf({ requestId, priority }: GpuSlotDemand, leaseId: string, answer: GpuSlotAnswer): GpuSlotLease {
  const { ok: _ok, reason: _reason, ...granted } = answer;
  return {
    requestId,
    priority,
    queueWaitMs: 0,
    promotedByStarvation: false,
    computeLane: "lane2_resident",
    assignedWorkerId: "gpu_0",
    assignedEndpoint: answer.lane3Endpoint ?? defaultOllamaAddress,
    cudaVisibleDevices: "0",
    ...granted,
    leaseId,
  };
}

interface Waiter {
  priority: GpuPriority;
  grant(): void;
}

/** Stands in for the shell's queue where there is no shell: one at a time, "P1" before "P2", else as they came. */
class PageGpuQueue {
  readonly #waiters = new Set<Waiter>();
  #isHeld = false;
  #freeSince = 0;

  get idleMs(): number {
    return this.#isHeld ? 0 : Date.now() - this.#freeSince;
  }

  /** Not granted when the signal ended the wait. */
  take(priority: GpuPriority, signal: AbortSignal | undefined): Promise<{ isGranted: boolean; queueWaitMs: number }> {
    const since = Date.now();
    return new Promise((resolve) => {
      const leave = () => settle(false);
      const waiter = { priority, grant: () => settle(true) };
      const settle = (isGranted: boolean) => {
        this.#waiters.delete(waiter);
        signal?.removeEventListener("abort", leave);
        resolve({ isGranted, queueWaitMs: Date.now() - since });
      };
      signal?.addEventListener("abort", leave, { once: true });
      this.#waiters.add(waiter);
      this.#grantNext();
    });
  }

  giveBack(): void {
    this.#isHeld = false;
    this.#freeSince = Date.now();
    this.#grantNext();
  }

  #grantNext(): void {
    const waiters = [...this.#waiters];
    const next = waiters.find(({ priority }) => priority === "P1") ?? waiters[0];
    if (this.#isHeld || !next) return;
    this.#isHeld = true;
    next.grant();
  }
}

const pageQueue = new PageGpuQueue();
