/*
 * Checks on a fake clock that the engine is stopped for idleness only once five minutes have
 * passed since the last lease was given back.
 */
import { expect, it, vi } from "vitest";
import type { PageWindow } from "../operations/operation-family.ts";
import type { LlamaCppEngine } from "./llama-cpp/llama-cpp-engine.ts";
import { localModelFamily } from "./local-model-family.ts";
import { SystemHeartbeat } from "./system-heartbeat.ts";
import type { OllamaDaemon } from "./ollama-daemon.ts";

it("frees the engine's memory when no window has worked for five minutes", async () => {
  // Comes before the family is made, since its idle check must be set up on the fake clock.
  vi.useFakeTimers();
  const engine = { modelInMemory: "mixtral:8x7b", stop: vi.fn(async () => {}) };
  const family = localModelFamily({} as OllamaDaemon, engine as Partial<LlamaCppEngine> as LlamaCppEngine, new SystemHeartbeat());
  let close = () => {};
  const window = { id: "main", sendEvent: () => {}, onClosed: (listener: () => void) => (close = listener) };
  const { gpuAcquireSlot, gpuReleaseSlot } = family(window as Partial<PageWindow> as PageWindow);
  // An hour, well beyond the ten minutes for which the lease is held below.
  const reply = { requestId: "reply", priority: "P1", callerLabel: "", botId: "", workflowRole: "", leaseMaxHoldMs: 3_600_000 } as const;
  const lease = await gpuAcquireSlot?.(reply);
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  await gpuReleaseSlot?.({ leaseId: lease?.leaseId ?? "", reason: "" });
  await vi.advanceTimersByTimeAsync(4 * 60_000);
  expect(engine.stop).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(2 * 60_000);
  expect(engine.stop).toHaveBeenCalled();
  close();
  vi.useRealTimers();
});
