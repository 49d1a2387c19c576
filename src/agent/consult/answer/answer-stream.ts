/** What tells of an answer's progress. */
export interface StreamSigns {
  /** The assistant's answers in the conversation. */
  responseCount: number;
  latestVisibleLength: number;
  isStopButtonVisible: boolean;
  isThinkingActive: boolean;
  researchStatusText?: string | undefined;
}

interface ConsultStreamTracker {
  lastLength: number;
  /**
   * The poll since which the length has stood still with no sign of work. Null makes the window
   * start over.
   */
  stableSinceMs: number | null;
  sawNewContainerOrGrowth: boolean;
  lastProgressAtMs: number;
  /**
   * Kept while the page shows no status, so that the same words coming back don't pass for
   * progress.
   */
  lastResearchStatus: string;
}

/**
 * The tracker gives the first two, watchConsultResponseStream the last. The names keep their
 * seconds even where a poll sets other limits.
 */
export type StallReason = "silent_thinking_90s" | "mid_stream_freeze_45s" | "error_banner_interrupt";

export type ConsultPhase =
  | "waiting_for_new_container" | "thinking_in_progress" | "streaming_tokens" | "waiting_stability_window"
  | "completed" | "dead_socket_stalled" | "timed_out";

export interface ConsultTrackerStep {
  done: boolean;
  phase: ConsultPhase;
  stallReason?: StallReason;
  nextTracker: ConsultStreamTracker;
  stableElapsedMs: number;
}

interface Poll {
  /** As it was before the question was sent. */
  baseline: Pick<StreamSigns, "responseCount">;
  prevTracker: ConsultStreamTracker;
  current: StreamSigns;
  nowMs: number;
  startedAtMs: number;
  timeoutMs?: number;
  stabilityWindowMs?: number;
  deadSocketThinkingMs?: number;
  midStreamFreezeMs?: number;
}

export const longestAnswerMs = 240_000;
export const stabilityWindowMs = 3000;
const deadSocketThinkingMs = 90_000;
const midStreamFreezeMs = 45_000;

export function newStreamTracker(nowMs: number): ConsultStreamTracker {
  return { lastLength: 0, stableSinceMs: null, sawNewContainerOrGrowth: false, lastProgressAtMs: nowMs, lastResearchStatus: "" };
}

/**
 * Tells from one look at the page after the other whether a streamed answer is complete. It is, once it has stood still
 * for a while and the page shows no sign of work.
 */
export function advanceConsultStreamTracker(poll: Poll): ConsultTrackerStep {
  // Nothing here reads a clock or changes the tracker passed in: the caller has to hand
  // nextTracker to the next call.
  const { baseline, prevTracker: previous, current, nowMs, startedAtMs } = poll;
  const length = current.latestVisibleLength;
  const research = current.researchStatusText?.trim() ?? "";
  const isAtWork = current.isStopButtonVisible || current.isThinkingActive;
  const isNewAnswer = current.responseCount > baseline.responseCount;
  const hasAnswer = isNewAnswer && length > 0;
  const hasActivity = previous.sawNewContainerOrGrowth || isNewAnswer || isAtWork;
  // A shorter text counts as well: a page that goes from 200 characters to 100 is still alive.
  const hasGrown = hasAnswer && length !== previous.lastLength;
  const hasResearchMoved = research !== "" && research !== previous.lastResearchStatus;
  const lastProgressAtMs = hasGrown || hasResearchMoved ? nowMs : previous.lastProgressAtMs || startedAtMs;
  const sinceProgressMs = nowMs - lastProgressAtMs;

  const next: ConsultStreamTracker = {
    lastLength: length,
    stableSinceMs: null,
    sawNewContainerOrGrowth: hasActivity,
    lastProgressAtMs,
    lastResearchStatus: research || previous.lastResearchStatus,
  };
  const goesOn = (phase: ConsultPhase, change: Partial<ConsultStreamTracker> = {}): ConsultTrackerStep => {
    return { done: false, phase, nextTracker: { ...next, ...change }, stableElapsedMs: 0 };
  };
  const hasStalled = (stallReason: StallReason): ConsultTrackerStep => {
    return { done: true, phase: "dead_socket_stalled", stallReason, nextTracker: next, stableElapsedMs: 0 };
  };

  // Comes before the other checks, so an answer whose window fills in the very poll that reaches
  // the limit ends as timed_out.
  if (nowMs - startedAtMs >= (poll.timeoutMs ?? longestAnswerMs)) {
    const { stableSinceMs } = previous;
    const stableElapsedMs = stableSinceMs === null ? 0 : nowMs - stableSinceMs;
    return { done: true, phase: "timed_out", nextTracker: { ...next, stableSinceMs }, stableElapsedMs };
  }
  // Has to come before the wait for a first sign, or a page that never shows one would run on to
  // the time limit.
  if (!hasAnswer && sinceProgressMs >= (poll.deadSocketThinkingMs ?? deadSocketThinkingMs)) return hasStalled("silent_thinking_90s");
  // Only a page that still shows signs of work can freeze. Without them, the same standing text
  // goes on to the stability window and is complete after 3 seconds.
  if (hasAnswer && isAtWork && !hasGrown && sinceProgressMs >= (poll.midStreamFreezeMs ?? midStreamFreezeMs)) {
    return hasStalled("mid_stream_freeze_45s");
  }
  // The length on show is that of an earlier answer. With 0 in its place, a new answer of the same
  // 700 characters still counts as growth.
  if (!hasActivity) return goesOn("waiting_for_new_container", { lastLength: 0 });
  if (isAtWork || !hasAnswer) return goesOn(current.isThinkingActive || length === 0 ? "thinking_in_progress" : "streaming_tokens");
  // The window starts at the poll that saw the change: with polls every 750 ms, a last change at
  // 12.0 s leads to completion at 15.0 s.
  if (length !== previous.lastLength) return goesOn("streaming_tokens", { stableSinceMs: nowMs });

  // Null when the page was still at work a poll ago with the same length: the window then starts
  // now, with 0 elapsed.
  const stableSinceMs = previous.stableSinceMs ?? nowMs;
  const stableElapsedMs = nowMs - stableSinceMs;
  const isComplete = stableElapsedMs >= (poll.stabilityWindowMs ?? stabilityWindowMs);
  return {
    done: isComplete,
    phase: isComplete ? "completed" : "waiting_stability_window",
    nextTracker: { ...next, stableSinceMs },
    stableElapsedMs,
  };
}
