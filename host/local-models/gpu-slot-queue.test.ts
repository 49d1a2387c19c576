/*
 * Checks who gets the single GPU slot, and when, as requests of two windows compete for it. Time
 * is faked, so waits of a minute and more pass at once. `ask` notes a request as soon as it is
 * granted, which makes `granted` the order of service that the tests compare.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { GpuPriority } from "#common/operations/local-model-operations.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { GpuSlotQueue } from "./gpu-slot-queue.ts";

const window = { id: "main" } as PageWindow;
const popout = { id: "popout" } as PageWindow;

let queue: GpuSlotQueue;
/** Requests in the order in which they got the slot. */
let granted: string[];

beforeEach(() => {
  // Comes before the queue is made, so that the queue never sees the real clock.
  vi.useFakeTimers();
  queue = new GpuSlotQueue();
  granted = [];
});
afterEach(() => void vi.useRealTimers());

/**
 * The promise stays open while the request waits, so tests keep it and await it later. A refusal
 * resolves too, with `ok` false, and isn't noted as granted.
 */
async function ask(requestId: string, priority: GpuPriority, from = window) {
  const demand = { requestId, priority, callerLabel: "", botId: "", workflowRole: "", leaseMaxHoldMs: 90_000 };
  const answer = await queue.acquire(demand, from);
  if (answer.ok) granted.push(requestId);
  return answer;
}

it("serves steps of a running task first, but nobody waits for good", async () => {
  const first = await ask("first", "P1");
  const learning = ask("learning", "P2");
  // Asked after "learning" but served before it, because P1 goes ahead of P2.
  const step = ask("step", "P1");
  queue.release(first.leaseId ?? "");
  queue.release((await step).leaseId ?? "");
  const { leaseId = "" } = await learning;
  expect(granted).toEqual(["first", "step", "learning"]);

  const starving = ask("starving", "P2");
  // After 31 seconds of waiting, the P2 request goes ahead of a P1 request that has only just
  // come.
  await vi.advanceTimersByTimeAsync(31_000);
  const late = ask("late", "P1");
  queue.release(leaseId);
  expect(await starving).toMatchObject({ ok: true, queueWaitMs: 31_000, promotedByStarvation: true });

  queue.release((await starving).leaseId ?? "");
  const { leaseId: last = "" } = await late;
  await vi.advanceTimersByTimeAsync(5000);
  // Time doesn't count as idle while the slot is held. The count starts with the release, hence
  // 5000 below.
  expect(queue.idleMs).toBe(0);
  queue.release(last);
  await vi.advanceTimersByTimeAsync(5000);
  expect(queue.idleMs).toBe(5000);
});

it("goes on when a holder never gives the slot back or its window closes", async () => {
  // Gets the slot at once and never releases it. The answer is ignored, as if its holder had
  // forgotten it.
  void ask("forgotten", "P1", popout);
  void ask("next", "P1", popout);
  const evicted = ask("waits in the pop-out", "P1", popout);
  void ask("last", "P1");
  // Exactly the longest hold that `ask` requests, so the slot passes from "forgotten" to "next".
  await vi.advanceTimersByTimeAsync(90_000);
  expect(granted).toEqual(["forgotten", "next"]);
  // The closing window both holds the slot and waits for it. Its waiting request is refused, and
  // the slot goes to the other window.
  queue.leave(popout);
  expect(await evicted).toMatchObject({ ok: false, reason: "window_closed" });
  expect(granted).toEqual(["forgotten", "next", "last"]);
});

it("refuses cancelled and evicted requests, and takes back a slot that nobody took up", async () => {
  void ask("not taken up", "P1");
  const cancelled = ask("cancelled", "P1");
  const evicted = ask("evicted", "P2");
  const ofOtherWindow = ask("of the other window", "P2", popout);
  // Cancelling goes by the request's id, so it works for a request that has no lease yet.
  queue.cancel("cancelled", "user_abort_signal");
  // Clears the waiting requests of this window alone. The pop-out's request stays in the queue and
  // gets the slot at the end.
  queue.evictAll(window, "ui_stop_button");
  expect((await cancelled).reason).toBe("user_abort_signal");
  expect((await evicted).reason).toBe("ui_stop_button");
  // This request was granted at once, so cancelling it has to free the slot and not just drop a
  // place in the queue.
  queue.cancel("not taken up", "user_abort_signal");
  expect((await ofOtherWindow).ok).toBe(true);
});
