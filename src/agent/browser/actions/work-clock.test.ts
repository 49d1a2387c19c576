// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { startWorkClock } from "./work-clock.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("counts the time in which a step works, and not a night in which the computer sleeps", () => {
  const agent = createDockedBrowserAgent();
  const onEnd = vi.fn();
  const stop = startWorkClock(agent, 30_000, onEnd);
  const ask = (isAsked: boolean) => {
    agent.controlMode = isAsked ? "user" : "agent";
    agent.emit();
  };
  // On some systems, the clocks go on, and the timers fire when the computer wakes up.
  const sleep = () => vi.spyOn(performance, "now").mockReturnValue(performance.now() + 8 * 3_600_000);
  vi.advanceTimersByTime(10_000);
  ask(true);
  vi.advanceTimersByTime(60_000);
  ask(false);
  const asleep = sleep();
  ask(true);
  ask(false);
  vi.advanceTimersByTime(19_000);
  expect(onEnd).not.toHaveBeenCalled();
  asleep.mockRestore();
  stop();

  startWorkClock(agent, 30_000, onEnd);
  const again = sleep();
  vi.advanceTimersByTime(30_000);
  again.mockRestore();
  vi.advanceTimersByTime(29_000);
  expect(onEnd).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(onEnd).toHaveBeenCalledOnce();
});
