import type { AutopilotTelemetry } from "../autopilot-state.ts";
import type { ProjectWorkspaceState } from "../project-records.ts";

type Autopilot = Pick<ProjectWorkspaceState, "telemetry" | "turnBaton">;

const warnsAfterSeconds = 12 * 60;
export const haltsAfterSeconds = 20 * 60;
/** Browsers wake the timers of a window that nobody sees once a minute. After more than that, nobody worked: it slept. */
const longestTickMs = 90_000;

/** Whether the coding agent has the turn for a milestone, and not only for what the owner has written to it himself. */
export function isAtMilestone({ activeTurnOwner, ownersWords }: Autopilot["turnBaton"]): boolean {
  return activeTurnOwner === "CODING_AGENT" && ownersWords === undefined;
}

/** Whether the milestone's time runs: not while it is paused, halted or done, nor while nobody is at it. */
export function isRunning({ telemetry, turnBaton }: Autopilot): boolean {
  const { isPaused, milestoneStartedAt, currentPhase } = telemetry;
  const isHeldUp = currentPhase === "awaiting_coding_agent" || turnBaton.activeTurnOwner === "CODING_AGENT";
  return !isPaused && milestoneStartedAt !== null && currentPhase !== "idle" && currentPhase !== "halted_stuck" && (!isHeldUp || (isAtMilestone(turnBaton) && !turnBaton.isWaiting));
}

/** For a clock on the screen: the record itself changes only now and then. */
export function elapsedSecondsOf(autopilot: Autopilot, now: number): number {
  const { milestoneStartedAt, elapsedSeconds } = autopilot.telemetry;
  return isRunning(autopilot) && milestoneStartedAt !== null ? secondsSince(milestoneStartedAt, now) : elapsedSeconds;
}

/** Counts the time since it was last counted, and says what the watchdog makes of it. */
export function countOn(autopilot: Autopilot, now: number, countedAt?: number): AutopilotTelemetry {
  if (!isRunning(autopilot)) return autopilot.telemetry;
  const telemetry = passOverGap(autopilot.telemetry, now, countedAt);
  const elapsedSeconds = secondsSince(telemetry.milestoneStartedAt ?? now, now);
  const isStuck = elapsedSeconds >= haltsAfterSeconds || telemetry.attemptCount > telemetry.maxAttempts;
  const watchdogTier = isStuck ? "STUCK_HALTED" : elapsedSeconds >= warnsAfterSeconds ? "SLOW_WARNING" : "ON_TRACK";
  return { ...telemetry, elapsedSeconds, watchdogTier };
}

/** Time in which the studio was closed, asleep or at another project doesn't count. Nor does any when `isAllGap`. */
export function passOverGap(
  telemetry: AutopilotTelemetry, now: number, countedAt = telemetry.lastHeartbeatAt, isAllGap = false,
): AutopilotTelemetry {
  const startedAt = telemetry.milestoneStartedAt ?? now;
  const gap = Math.max(0, now - Math.max(countedAt, startedAt));
  return { ...telemetry, milestoneStartedAt: startedAt + (isAllGap || gap > longestTickMs ? gap : 0), lastHeartbeatAt: now };
}

/** The telemetry of a milestone that begins now. */
export function startAfresh(telemetry: AutopilotTelemetry, now: number): AutopilotTelemetry {
  return { ...telemetry, milestoneStartedAt: now, elapsedSeconds: 0, attemptCount: 1, isPaused: false, lastHeartbeatAt: now };
}

/** The program has had its tries, and hears no more of what its last work lacks. */
export function hasFailedTests({ telemetry: { currentPhase, attemptCount, maxAttempts } }: Autopilot): boolean {
  return currentPhase === "halted_stuck" && attemptCount > maxAttempts;
}

/** Why the work was stopped, and what has become of it. */
export function describeHalt(work: Autopilot): string {
  const why = hasFailedTests(work) ? "It failed the test three times." : `It took more than ${haltsAfterSeconds / 60} minutes.`;
  return work.turnBaton.rollbackUndoRef ? `${why} The project's files are again as they were before.` : why;
}

function secondsSince(start: number, now: number): number {
  return Math.max(0, Math.floor((now - start) / 1000));
}
