/*
 * Checks the time limits, above all how a wait given by the model is read and bounded.
 */
import { expect, it } from "vitest";
import { getToolTimeoutMs } from "./step-timeout.ts";

// A waitMs of 40 is below 100 and counts as seconds: 40,000 + 15,000 = 55,000. With 90,000 the sum
// passes the ceiling of 75,000.
it.each([
  [{ tool: "watch_video" }, 315_000],
  [{ tool: "watch_video", waitMs: 900_000 }, 330_000],
  [{ tool: " Wait " }, 30_000],
  [{ tool: "wait", waitMs: 90_000 }, 75_000],
  [{ tool: "wait", waitMs: "soon" }, 30_000],
  [{ tool: "wait", waitMs: "40000" }, 55_000],
  [{ tool: "wait", waitMs: "40 s" }, 55_000],
  [{ tool: "wait", waitMs: "40,000 ms" }, 55_000],
  [{ tool: "wait", waitMs: 40 }, 55_000],
  [{ tool: "run_command" }, 240_000],
  [{ tool: "click" }, 30_000],
])("%j may take %i ms", (action, limitMs) => {
  expect(getToolTimeoutMs(action)).toBe(limitMs);
});
