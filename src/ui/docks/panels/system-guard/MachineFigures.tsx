/*
 * Turns the heartbeat history into a small tile for each figure, with its latest value and, unless
 * small, a line of its course. Each entry of the figure table knows how to read its value from a
 * sample, so a new figure needs only a new entry there.
 */
import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import type { Tone } from "../../../kit/tone.ts";
import { Sparkline } from "./Sparkline.tsx";

interface Figure {
  label: string;
  unit: string;
  /** From here on it is too much. */
  limit: number;
  /**
   * Gives undefined where the sample lacks the value, which keeps that sample out of the line.
   */
  read: (sample: HeartbeatSample) => number | undefined;
}

/**
 * Memory is worked out as a share: 8000 of 16000 MB gives 50. A missing or zero total gives
 * undefined, so nothing is divided by zero.
 */
const figures: readonly Figure[] = [
  { label: "Processor", unit: "%", limit: 95, read: ({ cpuPct }) => cpuPct },
  { label: "Memory", unit: "%", limit: 95, read: ({ ramUsedMb, ramTotalMb }) => (ramUsedMb !== undefined && ramTotalMb ? Math.round((100 * ramUsedMb) / ramTotalMb) : undefined) },
  { label: "Graphics memory", unit: "%", limit: 95, read: ({ vramUsedPct }) => vramUsedPct },
  { label: "Graphics heat", unit: "°C", limit: 85, read: ({ gpuTempC }) => gpuTempC },
];

interface MachineFiguresProps {
  history: readonly HeartbeatSample[];
  /** Without their course. */
  isSmall?: boolean;
}

/** What the machine doesn't measure is left out. */
export function MachineFigures({ history, isSmall = false }: MachineFiguresProps) {
  return (
    <dl className="grid grid-cols-[repeat(auto-fit,minmax(7.5rem,1fr))] gap-2">
      {figures.map(({ label, unit, limit, read }) => {
        // An undefined reading becomes an empty list, which flatMap drops, while a real 0 stays:
        // 40, undefined, 0 gives 40, 0.
        const values = history.flatMap((sample) => read(sample) ?? []);
        // The last reading that was measured, which may be older than the last sample.
        const now = values.at(-1);
        if (now === undefined) return null;
        // With a limit of 95, 96 is failed, 80 is waiting and 70 is done. Exactly 95 still counts
        // as waiting.
        const tone: Tone = now > limit ? "failed" : now > 0.8 * limit ? "waiting" : "done";
        return (
          <div key={label} className="min-w-0 rounded-control border border-line bg-raised px-3 py-2">
            <dt className="truncate text-label text-soft">{label}</dt>
            <dd>
              <span className="text-title font-semibold tabular-nums">{now} {unit}</span>
              {!isSmall && <Sparkline values={values} tone={tone} />}
            </dd>
          </div>
        );
      })}
    </dl>
  );
}
