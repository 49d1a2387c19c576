/*
 * Checks the ways a step can end: success, time limit, abort, rejection and an immediate throw,
 * each reported as a result instead of an exception.
 */
import { expect, it } from "vitest";
import { runStepWithTimeout } from "./run-with-timeout.ts";

it("answers with whatever comes first, and never throws", async () => {
  const never = () => new Promise<string>(() => {});
  const aborted = AbortSignal.abort();
  const soon = new AbortController();
  setTimeout(() => soon.abort(), 10);
  // Not async on purpose of the test: it throws before there is any promise to reject.
  const failing = (): Promise<string> => {
    throw new Error("No page.");
  };

  expect(await runStepWithTimeout(async () => "done", {})).toMatchObject({ ok: true, value: "done" });
  // The limit of 1 ms is raised to 50 ms.
  expect(await runStepWithTimeout(never, { timeoutMs: 1 })).toMatchObject({ ok: false, timedOut: true, aborted: false });
  expect(await runStepWithTimeout(never, { signal: soon.signal })).toMatchObject({ ok: false, timedOut: false, aborted: true });
  // The signal has fired beforehand, so the step isn't started and its "No page." doesn't appear.
  expect(await runStepWithTimeout(failing, { signal: aborted })).toEqual({ ok: false, timedOut: false, aborted: true, durationMs: expect.any(Number) });
  expect(await runStepWithTimeout(failing, {})).toMatchObject({ ok: false, aborted: false, error: "No page." });
  expect(await runStepWithTimeout(() => Promise.reject(new Error()), {})).toMatchObject({ error: "Execution failed" });
});
