/*
 * Plays simulated chat pages to the stream tracker, poll by poll, and checks how and when each one
 * ends. Time is only a number here, so nothing waits. A row's page function gives what differs
 * from a page with one earlier answer, and the tracker that comes out of a step goes into the
 * next.
 */
import { expect, it } from "vitest";
import { advanceConsultStreamTracker, newStreamTracker, type StreamSigns } from "./answer-stream.ts";

const pollEveryMs = 750;
/**
 * A hundred characters for each full second from the given one on, up to 1000: words(2)(7.5) is
 * 500, and before second 2 it is 0.
 */
const words = (from: number) => (second: number) => Math.max(0, Math.min(Math.floor(second - from) * 100, 1000));

/** By second, what a page with one earlier answer shows. */
type Page = (second: number) => Partial<StreamSigns>;

it.each<[string, Page, string, number]>([
  ["writes ten seconds, then rests", (s) => ({ responseCount: s < 2 ? 1 : 2, latestVisibleLength: s < 2 ? 700 : words(2)(s), isStopButtonVisible: s < 12 }), "completed", 16],
  ["never begins", () => ({}), "dead_socket_stalled silent_thinking_90s", 90],
  ["tells of its research", (s) => ({ isThinkingActive: true, researchStatusText: `Site ${Math.floor(s / 60)}` }), "timed_out", 240],
  ["stops in the middle", (s) => ({ responseCount: 2, latestVisibleLength: words(0)(Math.min(s, 5)), isStopButtonVisible: true }), "dead_socket_stalled mid_stream_freeze_45s", 51],
  ["pauses without a stop button", (s) => ({ responseCount: 2, latestVisibleLength: s % 4 < 2 && s < 12 ? 100 : 200 }), "completed", 13],
])("a page that %s", (_, show, end, second) => {
  let tracker = newStreamTracker(0);
  for (let nowMs = pollEveryMs; ; nowMs += pollEveryMs) {
    const current = { responseCount: 1, latestVisibleLength: 700, isStopButtonVisible: false, isThinkingActive: false, ...show(nowMs / 1000) };
    const step = advanceConsultStreamTracker({ baseline: { responseCount: 1 }, prevTracker: tracker, current, nowMs, startedAtMs: 0 });
    tracker = step.nextTracker;
    if (!step.done) continue;
    expect([step.phase, step.stallReason].filter(Boolean).join(" ")).toBe(end);
    // The tolerance covers two polls, 1.5 seconds. The first case rests at 12 and completes at 15,
    // for an expected 16.
    expect(Math.abs(nowMs / 1000 - second)).toBeLessThan(1.6);
    return;
  }
});
