import type { FaceFrame } from "#common/bots/face-bundle.ts";

/** How far a mouth is open. The phase keeps several faces from breathing in step. */
export function mouthOpenScale(level: number, form: number, accent: number, timeSeconds: number, phase: number): number {
  const idle = 0.3 + 0.04 * Math.sin(2.2 * timeSeconds + phase);
  if (level <= 0.002) return idle;
  const flutter = Math.max(0, Math.sin(14 * timeSeconds + phase));
  const shimmer = 0.54 + 0.46 * Math.sin(15.2 * timeSeconds + 1.9 * phase);
  return Math.min(1.74, idle + level * (0.98 + 0.72 * form + 0.36 * shimmer) + 0.2 * accent * flutter);
}

export function frameOfMouth(openScale: number): FaceFrame {
  if (openScale < 0.48) return "neutral";
  return openScale < 0.85 ? "talk_small" : "talking";
}
