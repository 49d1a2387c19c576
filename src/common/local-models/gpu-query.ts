/** Asks NVIDIA's own program for the figures of each graphics processor, one line for each. */
export const gpuQuery = {
  program: "nvidia-smi",
  arguments: [
    "--query-gpu=temperature.gpu,utilization.gpu,memory.used,memory.total,power.draw,name",
    "--format=csv,noheader,nounits",
  ],
};

/** A figure that the processor doesn't report is missing. */
export interface GpuFigures {
  tempC?: number;
  loadPct?: number;
  vramUsedMb?: number;
  vramTotalMb?: number;
  powerWatts?: number;
  name?: string;
}

/** The first processor, or null when the text is no answer to the query. */
export function readGpuAnswer(text: string): GpuFigures | null {
  const line = text.trim().split("\n", 1)[0] ?? "";
  if (!line.includes(",")) return null;
  const [tempC, loadPct, vramUsedMb, vramTotalMb, powerWatts, name] = line.split(",").map((field) => field.trim());
  return {
    tempC: numberIn(tempC),
    loadPct: numberIn(loadPct),
    vramUsedMb: numberIn(vramUsedMb),
    vramTotalMb: numberIn(vramTotalMb),
    powerWatts: numberIn(powerWatts),
    name: name || undefined,
  };
}

function numberIn(field: string | undefined): number | undefined {
  const number = Number.parseFloat(field ?? "");
  return Number.isFinite(number) ? number : undefined;
}
