import * as Progress from "radix-ui/progress";
import { classes } from "../classes.ts";
import type { Tone } from "../tone.ts";

interface ProgressBarProps {
  /** What advances. */
  label: string;
  /** From 0 to 1; null while the share isn't known. */
  value: number | null;
  tone?: Tone;
  /** Somebody works on it: that shows even while the share stays the same. */
  isAlive?: boolean;
  isThin?: boolean;
}

export function ProgressBar({ label, value, tone = "running", isAlive = false, isThin = false }: ProgressBarProps) {
  const percent = value === null ? null : Math.round(Math.min(1, Math.max(0, value)) * 100);
  // A trace of colour, so that work which has just begun doesn't look like work that stands still.
  const width = percent === 0 && isAlive ? 4 : percent;
  return (
    <Progress.Root
      data-tone={tone}
      aria-label={label}
      value={percent}
      className={classes("w-full overflow-hidden rounded-full bg-press forced-color-adjust-none", isThin ? "h-0.5" : "h-1")}
    >
      {width === null ? (
        <Progress.Indicator className="h-full w-2/5 animate-travel rounded-full bg-tone" />
      ) : (
        <Progress.Indicator
          style={{ width: `${width}%` }}
          className="h-full overflow-hidden rounded-full bg-tone transition-[width] duration-280"
        >
          {isAlive && <div className="h-full w-2/5 animate-travel bg-linear-to-r from-transparent via-strong/60 to-transparent" />}
        </Progress.Indicator>
      )}
    </Progress.Root>
  );
}
