/*
 * Runs the heartbeat through fake time, with a bridge that just keeps the listener it is given, to
 * check that a sample lasts while beats come and is dropped after 15 seconds of silence.
 */
import { expect, it, vi } from "vitest";
import type { LocalModelEvents } from "#common/operations/local-model-operations.ts";
import { isPersistentGpuStreamActive, lastHeartbeat, registerThermalStreamConsumer } from "./heartbeat.ts";
import { setShellBridge, type ShellBridge } from "./shell/shell-bridge.ts";

it("knows nothing of a machine that has fallen silent", () => {
  vi.useFakeTimers();
  let beat: ((detail: LocalModelEvents["onSystemHeartbeat"]) => void) | undefined;
  setShellBridge({ onSystemHeartbeat: (listener) => ((beat = listener), () => {}) } as Partial<ShellBridge> as ShellBridge);
  registerThermalStreamConsumer(() => {});
  // Four beats take 20 seconds, longer than the limit, so the sample lasts only if each beat
  // starts the wait anew.
  for (let count = 0; count < 4; count += 1) {
    beat?.({ sample: { cpuPct: 12, gpuAvailable: true }, circuitBreaker: { throttled: false } });
    vi.advanceTimersByTime(5000);
  }
  expect([lastHeartbeat.getState(), isPersistentGpuStreamActive()]).toEqual([{ cpuPct: 12, gpuAvailable: true }, true]);
  // Five seconds have passed since the last beat; these ten make it 15.
  vi.advanceTimersByTime(10_000);
  expect([lastHeartbeat.getState(), isPersistentGpuStreamActive()]).toEqual([null, false]);
  vi.useRealTimers();
  setShellBridge(null);
});
