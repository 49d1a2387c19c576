/*
 * Turns the state of the machine into a Markdown text and a file name that carries the time of
 * writing. The caller hands in both the state and the time. Each list keeps its heading and says
 * so when it is empty, whereas a figure that was never measured is left out.
 */
import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import type { SystemGuardDetail } from "#common/operations/system-guard-operations.ts";
import { localMinute } from "#common/text/local-day.ts";

/** How the machine stands and what was done about it, to keep or to show to somebody. */
export function writeAuditReport({ heartbeat, history, flaggedProcesses, busiest, auditTrail, blindSpot }: SystemGuardDetail, now: number): { content: string; fileName: string } {
  const { throttled, reason = "" } = heartbeat.circuitBreaker;
  const lines = [
    "# System Guard Audit Report",
    `- **Written:** ${localMinute(now)}`,
    `- **Circuit breaker:** ${throttled ? `open. ${reason}` : "closed"}`,
    ...figureLines(history),
    ...(blindSpot ? [`- **Not seen:** ${blindSpot}`] : []),
    "", "## Flagged processes",
    ...listOr("None.", flaggedProcesses.map(({ severity, title, detail, pid, flaggedAt }) => `- **${severity}**: ${title} (process ${pid}, since ${localMinute(flaggedAt)}). ${detail}`)),
    "", "## Busiest processes",
    ...listOr("None above 1 %.", busiest.map(({ name, pid, cpuPct, memoryMb }) => `- ${name} (process ${pid}): ${cpuPct} % of one processor${memoryMb ? `, ${memoryMb} MB` : ""}`)),
    "", "## What was done",
    ...listOr("Nothing yet.", auditTrail.map(({ at, text }) => `- ${localMinute(at)}: ${text}`)),
  ];
  // Blanks and colons in the time become hyphens, as Windows allows no colon in a file name.
  return { content: `${lines.join("\n")}\n`, fileName: `system-guard-${localMinute(now).replace(/[ :]/g, "-")}.md` };
}

/**
 * The field names are checked against the sample's type but stay literal, so they can index a
 * sample below.
 */
const figures = [["cpuPct", "Processor", "%"], ["vramUsedPct", "Graphics memory", "%"], ["gpuTempC", "Graphics processor", "°C"]] as const satisfies readonly (readonly [keyof HeartbeatSample, string, string])[];

function figureLines(history: readonly HeartbeatSample[]): string[] {
  return figures.flatMap(([field, label, unit]) => {
    // Samples without this figure drop out, while a measured 0 stays.
    const values = history.flatMap((sample) => sample[field] ?? []);
    // "Now" is the last sample that had the figure, so the history has to run from old to new: 40,
    // 90 and a gap give 90 for both. The check for length also keeps Math.max from answering
    // -Infinity.
    return values.length > 0 ? [`- **${label}:** ${values.at(-1)} ${unit} now, at most ${Math.max(...values)} ${unit} in the last ten minutes`] : [];
  });
}

function listOr(nothing: string, lines: readonly string[]): readonly string[] {
  return lines.length > 0 ? lines : [nothing];
}
