/*
 * Throttles when the last three samples all show strain, lets go when none does, and otherwise
 * keeps the state it was given.
 */
import type { CircuitBreakerState, HeartbeatSample } from "#common/operations/local-model-operations.ts";

const samplesToSwitch = 3;
const [fullProcessorPct, hotGpuC] = [95, 85];

/**
 * A missing reading counts as 0, thus as no strain.
 */
function strainIn({ cpuPct = 0, gpuTempC = 0 }: HeartbeatSample): string {
  if (gpuTempC > hotGpuC) return `The graphics processor has ${gpuTempC} °C.`;
  return cpuPct > fullProcessorPct ? "The processor is fully busy." : "";
}

/** One busy moment is none: it opens after several in a row, and closes as late. */
export function switchBreaker(before: CircuitBreakerState, samples: readonly HeartbeatSample[], now = Date.now()): CircuitBreakerState {
  const strains = samples.slice(-samplesToSwitch).map(strainIn);
  if (strains.length < samplesToSwitch) return before;
  // While it stays open, `since` keeps its first value and the reason follows the newest sample.
  if (strains.every(Boolean)) return { throttled: true, reason: strains.at(-1), since: before.since ?? now };
  return strains.some(Boolean) ? before : { throttled: false };
}
