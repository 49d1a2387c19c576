import { Progress } from "radix-ui";
import type { Tone } from "../tone.ts";

interface ProgressBarProps {
  /** What advances. */
  label: string;
  /** From 0 to 1; null while the share isn't known. */
  value: number | null;
  tone?: Tone;
}

export function ProgressBar({ label, value, tone = "running" }: ProgressBarProps) {
  const percent = value === null ? null : Math.round(Math.min(1, Math.max(0, value)) * 100);
  return (
    <Progress.Root data-tone={tone} aria-label={label} value={percent} className="h-1 w-full overflow-hidden rounded-full bg-press forced-color-adjust-none">
      <Progress.Indicator
        style={percent === null ? undefined : { translate: `${percent - 100}%` }}
        className={
          percent === null
            ? "h-full w-2/5 animate-travel rounded-full bg-tone"
            : "size-full rounded-full bg-tone transition-[translate] duration-280"
        }
      />
    </Progress.Root>
  );
}
