import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import { getShellBridge } from "./shell/shell-bridge.ts";
import { observable, type Observable } from "./state/observable.ts";

type Consumer = (sample: HeartbeatSample) => void;

/** Samples come every few seconds. After this much silence nobody knows how the machine is, or whether it is there. */
const longestSilenceMs = 15_000;

const consumers = new Set<Consumer>();
const last = observable<HeartbeatSample | null>(null);
/** The newest sample; null before the first, and where there is no shell or it has fallen silent. */
export const lastHeartbeat: Observable<HeartbeatSample | null> = last;
let hasGpuFigures = false;
let isThrottled = false;
let isListening = false;
let silence: ReturnType<typeof setTimeout> | undefined;

/** The consumer gets every sample that the shell sends from now on; registered again, it still gets each once. */
export function registerThermalStreamConsumer(consumer: Consumer): void {
  consumers.add(consumer);
  const listen = getShellBridge()?.onSystemHeartbeat;
  if (isListening || !listen) return;
  isListening = true;
  listen(({ sample, circuitBreaker }) => {
    clearTimeout(silence);
    silence = setTimeout(forget, longestSilenceMs);
    last.update(sample);
    hasGpuFigures = sample.gpuAvailable ?? false;
    isThrottled = circuitBreaker.throttled;
    for (const take of [...consumers]) take(sample);
  });
}

function forget(): void {
  last.update(null);
  hasGpuFigures = false;
  isThrottled = false;
}

/** The machine is too busy or too hot: what can wait, waits. */
export function isMachineThrottled(): boolean {
  return isThrottled;
}

/** Whether the samples tell of the graphics processor, so that nobody else needs to ask it. */
export function isPersistentGpuStreamActive(): boolean {
  return hasGpuFigures;
}
