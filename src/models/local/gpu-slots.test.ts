/*
 * Checks how withGpuSlot gets a turn on the GPU, runs the work with it and gives it back. Most
 * tests install a fake shell through shellThatAnswers, whose answer decides between grant, refusal
 * and loss, and then look at the calls that shell received. The last test has no shell, so the
 * turns are handed out within the page.
 */
import { afterEach, expect, it, vi } from "vitest";
import type { GpuSlotAnswer } from "#common/operations/local-model-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { leaveGpuSlots, withGpuSlot, type GpuSlotLease } from "./gpu-slots.ts";

// The last test relies on this, as it needs a page without a shell.
afterEach(() => setShellBridge(null));

function shellThatAnswers(answer: () => Promise<GpuSlotAnswer>) {
  const shell = {
    gpuAcquireSlot: vi.fn(answer),
    gpuReleaseSlot: vi.fn(async () => {}),
    gpuCancelWaiter: vi.fn(async () => {}),
  };
  setShellBridge(shell as unknown as ShellBridge);
  return shell;
}

it("works with the shell's lease and gives it back, also after a failure", async () => {
  const shell = shellThatAnswers(async () => ({ ok: true, leaseId: "lease", queueWaitMs: 7 }));
  const lease = await withGpuSlot({ priority: "P2" }, async (granted: GpuSlotLease) => granted);
  // The shell told only the lease and the wait, and the caller the priority. The other fields are
  // filled in by withGpuSlot.
  expect(lease).toMatchObject({
    leaseId: "lease", requestId: expect.stringMatching(/^rgpu_\d+_[a-z0-9]{6}$/), priority: "P2", queueWaitMs: 7,
    promotedByStarvation: false, computeLane: "lane2_resident", assignedWorkerId: "gpu_0",
    assignedEndpoint: "http://127.0.0.1:11434", cudaVisibleDevices: "0",
  });
  await expect(withGpuSlot({}, () => Promise.reject(new Error("broken work")))).rejects.toThrow("broken work");
  // One release belongs to the work that succeeded, the other to the work that failed.
  expect(shell.gpuReleaseSlot.mock.calls).toEqual(Array(2).fill([{ leaseId: "lease", reason: "work_finally" }]));
});

// An ok alone is no grant: without a leaseId the work must not start. A wait that isn't reported
// counts as 0.
it.each([
  ["a refusal", async () => ({ ok: false, reason: "ui_stop_button", queueWaitMs: 40 }), "ui_stop_button", 40],
  ["a grant without a lease", async () => ({ ok: true }), "slot_not_granted", 0],
  ["a lost shell", () => Promise.reject(new Error("lost")), "slot_not_granted", 0],
])("doesn't work after %s", async (_case, answer, reason, queueWaitMs) => {
  shellThatAnswers(answer);
  const work = vi.fn();
  await expect(withGpuSlot({}, work)).rejects.toMatchObject({ reason, queueWaitMs });
  expect(work).not.toHaveBeenCalled();
});

it("gives back a slot that comes after the owner stopped, and asks for none after that", async () => {
  const stop = new AbortController();
  const shell = shellThatAnswers(async () => {
    // The stop falls between the request and its answer, so the slot is granted to a caller who no
    // longer wants it. Unless it is released, it stays taken with no work to end it.
    stop.abort();
    return { ok: true, leaseId: "late" };
  });
  const work = vi.fn();
  await expect(withGpuSlot({ signal: stop.signal }, work)).rejects.toMatchObject({ reason: "aborted_on_grant_race" });
  expect(shell.gpuCancelWaiter).toHaveBeenCalledOnce();
  expect(shell.gpuReleaseSlot).toHaveBeenCalledWith({ leaseId: "late", reason: "aborted_on_grant_race" });
  // The signal is still aborted, so this call ends before it reaches the shell, and the number of
  // acquired slots below stays at one.
  await expect(withGpuSlot({ signal: stop.signal }, work)).rejects.toMatchObject({ reason: "signal_already_aborted" });
  expect(shell.gpuAcquireSlot).toHaveBeenCalledOnce();
  expect(work).not.toHaveBeenCalled();
});

it("gives back what a page holds that closes, and nothing besides", async () => {
  const shell = shellThatAnswers(async () => ({ ok: true, leaseId: "lease" }));
  await withGpuSlot({}, async () => {});
  // The first slot is given back by now, so closing the page may name only the request whose work
  // still runs.
  await withGpuSlot({}, async ({ requestId }) => {
    leaveGpuSlots();
    expect(shell.gpuCancelWaiter.mock.calls).toEqual([[{ requestId, reason: "window_closed" }]]);
  });
});

it("lets one work at a time in a page without a shell", async () => {
  const done: string[] = [];
  let finish = () => {};
  // Holds the only turn until finish is called, so the three calls after it have to queue.
  const first = withGpuSlot({}, () => new Promise<void>((resolve) => (finish = resolve)));
  const learning = withGpuSlot({ priority: "P2" }, async () => done.push("learning"));
  const stop = new AbortController();
  const stopped = withGpuSlot({ signal: stop.signal }, async () => done.push("stopped"));
  // Asked for last, but without a priority of its own it goes before the waiting P2, which the
  // order at the end shows.
  const step = withGpuSlot({}, async () => done.push("step"));
  stop.abort();
  // A waiting call can be stopped while the first still works; it leaves the queue without having
  // run.
  await expect(stopped).rejects.toMatchObject({ reason: "aborted_in_queue" });
  expect(done).toEqual([]);
  finish();
  await Promise.all([first, learning, step]);
  expect(done).toEqual(["step", "learning"]);
});
