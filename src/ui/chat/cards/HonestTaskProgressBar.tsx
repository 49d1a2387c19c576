import { Progress } from "radix-ui";
import { useEffect, useState } from "react";
import { classes } from "../../kit/classes.ts";
import { computeHonestProgress, type PlanProgress, type ProgressStep } from "./honest-progress.ts";

interface HonestTaskProgressBarProps {
  steps: readonly ProgressStep[];
  isRunning: boolean;
  /** What happens, where no step says it. */
  actionLabel?: string;
  startedAt?: number;
  planProgress?: PlanProgress;
  compact?: boolean;
}

/** How far a running task is. It claims a percentage only where there are steps to count. */
export function HonestTaskProgressBar({ steps, isRunning, actionLabel, startedAt, planProgress, compact = false }: HonestTaskProgressBarProps) {
  const { mode, completedSteps, totalSteps, percent, activeStepTitle, planPercent, planLabel } = computeHonestProgress(
    steps,
    isRunning,
    planProgress,
  );
  if (mode === "idle" && planPercent === null) return null;
  const caption =
    percent === null ? actionLabel || "Working..." : activeStepTitle || actionLabel || `${completedSteps} of ${totalSteps} steps complete`;

  return (
    <div className={classes("flex w-full min-w-0 flex-col text-label text-soft", compact ? "gap-1" : "gap-1.5 pb-1.5")}>
      {mode !== "idle" && (
        <>
          <p className="flex items-baseline gap-3">
            <span className="min-w-0 flex-1 truncate text-control" title={caption}>
              {caption}
            </span>
            <span className="shrink-0 tabular-nums">
              {percent === null ? "Active" : `${completedSteps}/${totalSteps} · ${percent}%`}
              {isRunning && startedAt !== undefined && <Elapsed since={startedAt} />}
            </span>
          </p>
          <Track label={caption} percent={percent} isRunning={isRunning} className="h-1" />
        </>
      )}
      {planPercent !== null && planLabel !== null && (
        <>
          <p className="truncate tabular-nums">{planLabel}</p>
          <Track label={planLabel} percent={planPercent} isRunning={false} className="h-0.5" />
        </>
      )}
    </div>
  );
}

interface TrackProps {
  label: string;
  percent: number | null;
  isRunning: boolean;
  className: string;
}

function Track({ label, percent, isRunning, className }: TrackProps) {
  // A trace of colour, so that a task which has just begun doesn't look like one that stands still.
  const width = percent === 0 && isRunning ? 4 : percent;
  return (
    <Progress.Root
      aria-label={label}
      value={percent}
      data-tone="running"
      className={classes("overflow-hidden rounded-full bg-press", className)}
    >
      {width === null ? (
        <div className="h-full w-2/5 animate-travel rounded-full bg-tone" />
      ) : (
        <div className="h-full overflow-hidden rounded-full bg-tone transition-[width] duration-280" style={{ width: `${width}%` }}>
          {isRunning && <div className="h-full w-2/5 animate-travel bg-linear-to-r from-transparent via-strong/60 to-transparent" />}
        </div>
      )}
    </Progress.Root>
  );
}

/** Ticks by itself, so that nothing else is drawn again every second. */
function Elapsed({ since }: { since: number }) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return <> · {Math.max(0, Math.floor((now - since) / 1000))}s</>;
}
