export type NebulaPhase = "speaking" | "coalescing" | "pure_nebula" | "lingering" | "dissolving";

export interface NebulaStep {
  isBotAudioActive: boolean;
  msSinceLastSpeech: number;
  /** 0 for the cloud, 1 for the face. */
  currentCoalesce: number;
  dtSec: number;
  lingerDurationMs?: number;
}

/** The cloud gathers into a face while the assistant speaks, waits a moment for the next sentence, and drifts apart. */
export function stepNebulaCoalesce({
  isBotAudioActive, msSinceLastSpeech, currentCoalesce, dtSec, lingerDurationMs = 2500,
}: NebulaStep): { nextCoalesce: number; phase: NebulaPhase } {
  const isLingering = msSinceLastSpeech < lingerDurationMs;
  const [target, rate] = isBotAudioActive ? [1, 8.5] : isLingering && currentCoalesce > 0.08 ? [0.72, 2.4] : [0, 1.8];
  const seconds = Math.min(0.1, Math.max(0.004, dtSec));
  const moved = currentCoalesce + (target - currentCoalesce) * (1 - Math.exp(-rate * seconds));
  const nextCoalesce = Math.min(1, Math.max(0, moved));
  return { nextCoalesce, phase: phaseOf(isBotAudioActive, isLingering, nextCoalesce) };
}

function phaseOf(isBotAudioActive: boolean, isLingering: boolean, coalesce: number): NebulaPhase {
  if (isBotAudioActive) return coalesce > 0.65 ? "speaking" : "coalescing";
  if (coalesce <= 0.04) return "pure_nebula";
  return isLingering ? "lingering" : "dissolving";
}
