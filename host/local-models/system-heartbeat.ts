/*
 * Samples processor, memory and graphics load every five seconds while at least one window is
 * joined. Each beat measures, appends the sample to the history, lets switchBreaker work out the
 * next breaker state from it, then sends both to the windows and calls the listeners. History and
 * breaker state outlive the last window, so a later join carries on from them.
 */
import { execFile } from "node:child_process";
import { cpus, totalmem } from "node:os";
import { promisify } from "node:util";
import { gpuQuery, readGpuAnswer, type GpuFigures } from "#common/local-models/gpu-query.ts";
import type { CircuitBreakerState, HeartbeatSample } from "#common/operations/local-model-operations.ts";
import { switchBreaker } from "../guard/circuit-breaker.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { freeMemory } from "./free-memory.ts";

const intervalMs = 5000;
/** Of ten minutes. */
const mostSamples = 120;
const bytesInMb = 1024 ** 2;

/** Tells the open windows how busy and how warm this machine is. Measures nothing while none is open. */
export class SystemHeartbeat {
  readonly #windows = new Set<PageWindow>();
  readonly #listeners = new Set<() => void>();
  #timer: NodeJS.Timeout | undefined;
  #lastTimes = processorTimes();
  /** Unknown until it answers or fails for the first time. */
  #hasGpu: boolean | undefined;
  /** The oldest first. */
  history: readonly HeartbeatSample[] = [];
  circuitBreaker: CircuitBreakerState = { throttled: false };

  /** Told with each beat; gives back what ends that. */
  onBeat(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  join(window: PageWindow): void {
    this.#windows.add(window);
    // A further window shares the running timer. Only the first one starts it, with a beat at once
    // so that it needn't wait five seconds for figures.
    if (this.#timer) return;
    this.#timer = setInterval(() => void this.#beat(), intervalMs);
    void this.#beat();
  }

  leave(window: PageWindow): void {
    this.#windows.delete(window);
    if (this.#windows.size > 0) return;
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  async #beat(): Promise<void> {
    const sample = await this.#measure();
    // The 121st sample pushes out the first: 120 samples at 5 seconds span 600 seconds. This comes
    // before the breaker, which judges a history that already holds the new sample.
    this.history = [...this.history, sample].slice(-mostSamples);
    this.circuitBreaker = switchBreaker(this.circuitBreaker, this.history);
    for (const window of this.#windows) window.sendEvent("onSystemHeartbeat", { sample, circuitBreaker: this.circuitBreaker });
    for (const tell of this.#listeners) tell();
  }

  async #measure(): Promise<HeartbeatSample> {
    // If the very first question fails, #hasGpu becomes false and the program isn't started again.
    // After one success it stays true, so a later failure leaves the figures out of that sample
    // only.
    const gpu = this.#hasGpu === false ? null : await readGpu();
    this.#hasGpu ??= gpu !== null;
    return {
      timestamp: Date.now(),
      cpuPct: this.#processorLoad(),
      ramUsedMb: Math.round((totalmem() - (await freeMemory())) / bytesInMb),
      ramTotalMb: Math.round(totalmem() / bytesInMb),
      gpuAvailable: gpu !== null,
      ...(gpu && gpuSample(gpu)),
    };
  }

  /** In percent, since the last time it was asked for. */
  #processorLoad(): number {
    const times = processorTimes();
    const total = times.total - this.#lastTimes.total;
    const idle = times.idle - this.#lastTimes.idle;
    this.#lastTimes = times;
    // The counters only grow, so the load lies in their differences: 1000 ms passed with 750 ms
    // idle gives 25. Without any difference the division would have no meaning, hence 0.
    return total > 0 ? Math.round(100 * (1 - idle / total)) : 0;
  }
}

function processorTimes(): { total: number; idle: number } {
  const times = cpus().map((cpu) => cpu.times);
  return {
    total: times.reduce((sum, { user, nice, sys, idle, irq }) => sum + user + nice + sys + idle + irq, 0),
    idle: times.reduce((sum, { idle }) => sum + idle, 0),
  };
}

async function readGpu(): Promise<GpuFigures | null> {
  try {
    const { stdout } = await promisify(execFile)(gpuQuery.program, gpuQuery.arguments, { timeout: 5000, windowsHide: true });
    return readGpuAnswer(stdout);
  } catch {
    return null;
  }
}

/**
 * The share of memory stays undefined where the total is unknown or 0; 6000 of 8000 MB gives 75.
 */
function gpuSample({ name, tempC, loadPct, powerWatts, vramUsedMb, vramTotalMb }: GpuFigures): HeartbeatSample {
  return {
    gpuName: name, gpuTempC: tempC, gpuLoadPct: loadPct, gpuPowerWatts: powerWatts, vramUsedMb, vramTotalMb,
    vramUsedPct: vramUsedMb !== undefined && vramTotalMb ? Math.round((100 * vramUsedMb) / vramTotalMb) : undefined,
  };
}
