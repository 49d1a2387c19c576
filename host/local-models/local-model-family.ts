/*
 * Offers the pages the operations on local models, and decides when the llama.cpp engine must give
 * its memory back. The engine, Ollama, the queue of slots and the set of open windows are shared,
 * while each window has its own handlers and its own way to cancel downloads. The engine is
 * stopped when it has been idle for long, when the last window closes, when a page asks for it, or
 * before an update.
 */
import { randomUUID } from "node:crypto";
import { availableParallelism, cpus, totalmem } from "node:os";
import type { ModelSetupProgress } from "#common/operations/local-model-operations.ts";
import type { OperationFamily, PageWindow } from "../operations/operation-family.ts";
import { freeMemory } from "./free-memory.ts";
import { GpuSlotQueue } from "./gpu-slot-queue.ts";
import type { LlamaCppEngine } from "./llama-cpp/llama-cpp-engine.ts";
import type { OllamaDaemon } from "./ollama-daemon.ts";
import type { SystemHeartbeat } from "./system-heartbeat.ts";

const bytesInGb = 1024 ** 3;
const longestIdleMs = 5 * 60_000;
/**
 * The idle time is looked at only this often, so an idle engine is stopped after 5 to about 5.5
 * minutes.
 */
const idleCheckMs = 30_000;

export function localModelFamily(
  ollama: OllamaDaemon, engine: LlamaCppEngine, heartbeat: SystemHeartbeat, slots: GpuSlotQueue = new GpuSlotQueue(),
): OperationFamily {
  const windows = new Set<PageWindow>();
  // Ollama frees its memory by itself. The engine doesn't, and a page that is loaded anew has forgotten that it should.
  setInterval(() => {
    if (engine.modelInMemory && slots.idleMs >= longestIdleMs) void engine.stop();
  }, idleCheckMs).unref();

  /** The reply that is being written comes to its end first. */
  async function stopEngineWhenFree(window: PageWindow): Promise<void> {
    const { leaseId = "" } = await slots.acquire({
      requestId: randomUUID(), priority: "P1", callerLabel: "engine_update", botId: "", workflowRole: "", leaseMaxHoldMs: 30_000,
    }, window);
    // The slot is given back only after the old server has ended, so that a reply waiting for it
    // doesn't start on a server that is about to go.
    await engine.stop();
    slots.release(leaseId);
  }

  return (window) => {
    windows.add(window);
    let downloads = new AbortController();
    heartbeat.join(window);
    window.onClosed(() => {
      heartbeat.leave(window);
      slots.leave(window);
      // Must come before the count below, or the last window would still count itself and the
      // engine would stay in memory.
      windows.delete(window);
      // Only open windows unload what is idle.
      if (windows.size === 0) void engine.stop();
    });

    return {
      getVoiceHardwareProfile: async () => ({
        totalMemoryGb: totalmem() / bytesInGb,
        freeMemoryGb: (await freeMemory()) / bytesInGb,
        cpuCores: availableParallelism(),
        cpuModel: cpus()[0]?.model.trim() ?? "",
      }),

      gpuAcquireSlot: (demand) => slots.acquire(demand, window),
      gpuReleaseSlot: async ({ leaseId }) => slots.release(leaseId),
      gpuCancelWaiter: async ({ requestId, reason }) => slots.cancel(requestId, reason),
      evictAllGpuWaiters: async (reason) => slots.evictAll(window, reason),
      gpuGetIdleMs: async () => slots.idleMs,

      async ollamaSetDaemonMode(mode) {
        if (mode === "stop_daemon") {
          // Both servers may hold a model, so the engine is stopped too, though the answer tells
          // only how Ollama fared.
          await engine.stop();
          return ollama.stop();
        }
        if (mode === "silent_background") return ollama.start();
        return {
          ok: false,
          error: "The studio can't open a window for Ollama. To watch its log, stop it here and run \"ollama serve\" in a terminal.",
        };
      },
      async ollamaAutoSetup({ modelId }) {
        const report = (progress: ModelSetupProgress) => window.sendEvent("onOllamaSetupProgress", progress);
        report({ modelId, step: "installing_runtime", percent: 16, detail: "Starting local Ollama daemon on port 11434..." });
        const started = await ollama.start();
        // Without a running server there is nothing to pull from, so the reason why it didn't
        // start becomes the answer.
        return started.ok ? ollama.pull(modelId, report, downloads.signal) : started;
      },
      async ollamaCancelSetup() {
        downloads.abort();
        // An aborted controller stays aborted, so the next download needs a new one.
        downloads = new AbortController();
      },

      // The last argument takes the place of the engine's plain stop, so that an update waits for
      // a slot. A call during a running installation shares its result, and the progress goes on
      // to the window that asked first.
      llamaCppInstallEngine: (options) => engine.install(
        options, (progress) => window.sendEvent("onLlamaCppSetupProgress", progress), () => stopEngineWhenFree(window),
      ),
      llamaCppFindEngine: () => engine.find(),
      llamaCppServeModel: (request) => engine.serve(request),
      llamaCppGetModelInMemory: async () => engine.modelInMemory,
      llamaCppUnloadModel: async () => {
        // Another window may be using the model, and then this does nothing.
        if (!slots.isUsedElsewhere(window)) await engine.stop();
      },
    };
  };
}
