/*
 * Turns the host's raw state into the short words and tone that the screens show.
 */
import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import type { Tone } from "../../kit/tone.ts";

/**
 * The first match wins: a lost host reads as stopped even if a heartbeat or connection is also
 * reported.
 */
export function describeHost({ isLost, hasHeartbeat, isOnline }: Record<"isLost" | "hasHeartbeat" | "isOnline", boolean>): { label: string; tone: Tone } {
  if (isLost) return { label: "Studio Stopped", tone: "failed" };
  if (hasHeartbeat) return { label: "Home GPU Online", tone: "done" };
  if (isOnline) return { label: "Cloud / Tunnel Ready", tone: "running" };
  return { label: "Offline Local Mode", tone: "waiting" };
}

/**
 * CPU stays in the line with a dash when unknown; the other parts vanish with their separators. A
 * null sample gives "CPU —", a full one "61°C · CPU 12% · VRAM 40%".
 */
export function describeLoad(sample: Pick<HeartbeatSample, "cpuPct" | "vramUsedPct" | "gpuTempC"> | null): string {
  const { cpuPct, vramUsedPct, gpuTempC } = sample ?? {};
  const temperature = gpuTempC === undefined ? "" : `${Math.round(gpuTempC)}°C · `;
  const memory = vramUsedPct === undefined ? "" : ` · VRAM ${Math.round(vramUsedPct)}%`;
  return `${temperature}CPU ${cpuPct === undefined ? "—" : `${Math.round(cpuPct)}%`}${memory}`;
}
