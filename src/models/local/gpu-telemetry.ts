/*
 * Turns new readings into the next thermal record, without changing the last one. A reading is
 * either a heartbeat, which may leave figures out, or the result of a GPU query, for which the
 * caller adds the RAM figures. Only the query decides whether heat throttles local models; a
 * heartbeat just carries that flag over.
 */
import type { GpuFigures } from "#common/local-models/gpu-query.ts";
import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import { inGb } from "./host-profile.ts";

export interface ThermalSample {
  gpuTempC: number;
  gpuTempF: number;
  gpuLoadPercent: number;
  vramUsedMb: number;
  vramTotalMb: number;
  gpuPowerWatts: number;
  gpuName: string;
  sysRamUsedGb: number;
  sysRamTotalGb: number;
  cpuLoadPercent: number;
  thermalState: "cool" | "warm" | "hot";
  /** Local models should rest until the processor has cooled down. */
  autoThrottledByHeat: boolean;
  updatedAt: number;
}

export type RamFigures = Pick<ThermalSample, "sysRamUsedGb" | "sysRamTotalGb">;

/** A figure that a heartbeat leaves out keeps its last value. */
export function withHeartbeat(last: ThermalSample, sample: HeartbeatSample, now: number): ThermalSample {
  // A reported 0 counts as a figure here, as "??" falls back only on null or undefined. The two
  // RAM figures below are different: a 0 there keeps the last value.
  const gpuTempC = sample.gpuTempC ?? last.gpuTempC;
  return {
    gpuTempC,
    gpuTempF: inFahrenheit(gpuTempC),
    gpuLoadPercent: sample.gpuLoadPct ?? last.gpuLoadPercent,
    vramUsedMb: sample.vramUsedMb ?? last.vramUsedMb,
    vramTotalMb: sample.vramTotalMb ?? last.vramTotalMb,
    gpuPowerWatts: sample.gpuPowerWatts ?? last.gpuPowerWatts,
    gpuName: sample.gpuName ?? last.gpuName,
    sysRamUsedGb: sample.ramUsedMb ? inGb(sample.ramUsedMb) : last.sysRamUsedGb,
    sysRamTotalGb: sample.ramTotalMb ? inGb(sample.ramTotalMb) : last.sysRamTotalGb,
    cpuLoadPercent: Math.round(sample.cpuPct ?? last.cpuLoadPercent),
    thermalState: gpuTempC >= 82 ? "hot" : gpuTempC >= 72 ? "warm" : "cool",
    autoThrottledByHeat: last.autoThrottledByHeat,
    updatedAt: sample.timestamp ?? now,
  };
}

/** The record after the GPU was asked. The throttle flag stays between 81 and 85 °C, so that it doesn't flicker. */
export function withGpuFigures(
  last: ThermalSample, gpu: GpuFigures, ram: RamFigures, isCoolProtectionOn: boolean, now: number,
): ThermalSample {
  // A missing or zero temperature becomes 48, which can neither set the throttle flag nor keep it.
  const gpuTempC = gpu.tempC || 48;
  const gpuLoadPercent = gpu.loadPct || 0;
  // The processor's load is estimated from the GPU's: 35 percent gives 0.6 * 35 + 6 = 27.
  // Switching the protection off stops a new throttle, but one already set lasts until 81 °C or
  // less.
  return {
    ...ram,
    gpuTempC,
    gpuTempF: inFahrenheit(gpuTempC),
    gpuLoadPercent,
    vramUsedMb: gpu.vramUsedMb || 0,
    vramTotalMb: gpu.vramTotalMb || 8188,
    gpuPowerWatts: Math.round((gpu.powerWatts || 15) * 10) / 10,
    gpuName: gpu.name ?? "NVIDIA GeForce RTX GPU",
    cpuLoadPercent: Math.min(100, Math.max(3, Math.round(0.6 * gpuLoadPercent + 6))),
    thermalState: gpuTempC >= 85 ? "hot" : gpuTempC >= 75 ? "warm" : "cool",
    autoThrottledByHeat: gpuTempC > 81 && (last.autoThrottledByHeat || (isCoolProtectionOn && gpuTempC >= 85)),
    updatedAt: now,
  };
}

/**
 * Rounded to whole degrees: 48 °C is 118.4, so 118.
 */
function inFahrenheit(celsius: number): number {
  return Math.round((celsius * 9) / 5 + 32);
}
