/*
 * Draws up to two bars, one for the steps of a task and a thin one for the plan, from figures that
 * computeHonestProgress works out at each drawing. A null percent means there is nothing to count:
 * the bar then gets null instead of a share, and the text says "Active". Elapsed holds the only
 * state, the current time.
 */
import { useEffect, useState } from "react";
import { classes } from "../../kit/classes.ts";
import { ProgressBar } from "../../kit/signs/ProgressBar.tsx";
import { computeHonestProgress, type PlanProgress, type ProgressStep } from "./honest-progress.ts";

interface HonestTaskProgressBarProps {
  steps: readonly ProgressStep[];
  isRunning: boolean;
  /** What happens, where no step says it. */
  actionLabel?: string;
  /**
   * In milliseconds, as Date.now gives them. The seconds show only while the task runs.
   */
  startedAt?: number;
  planProgress?: PlanProgress | undefined;
  compact?: boolean;
}

/** How far a running task is. It claims a percentage only where there are steps to count. */
export function HonestTaskProgressBar({ steps, isRunning, actionLabel, startedAt, planProgress, compact = false }: HonestTaskProgressBarProps) {
  const { mode, completedSteps, totalSteps, percent, activeStepTitle, planPercent, planLabel } = computeHonestProgress(
    steps,
    isRunning,
    planProgress,
  );
  // An idle task alone doesn't hide this, because the plan may still have a bar to show.
  if (mode === "idle" && planPercent === null) return null;
  // Empty strings are passed over too. With two of five steps done and neither title nor label, it
  // reads "2 of 5 steps complete".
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
          <ProgressBar label={caption} value={percent === null ? null : percent / 100} isAlive={isRunning} />
        </>
      )}
      {planPercent !== null && planLabel !== null && (
        <>
          <p className="truncate tabular-nums">{planLabel}</p>
          <ProgressBar label={planLabel} value={planPercent / 100} isThin />
        </>
      )}
    </div>
  );
}

/** Ticks by itself, so that nothing else is drawn again every second. */
function Elapsed({ since }: { since: number }) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    // Otherwise the timer would go on after the seconds have left the page.
    return () => clearInterval(timer);
  }, []);
  // 2,900 milliseconds show as 2s, and a start that lies ahead of the clock shows as 0s.
  return <> · {Math.max(0, Math.floor((now - since) / 1000))}s</>;
}
