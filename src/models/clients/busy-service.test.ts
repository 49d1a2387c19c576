/*
 * These tests pin down when `askWhileBusy` asks again and what wait `waitWantedBy` reads from a
 * refusal. The waits run on fake timers, so minutes pass at once, and the hook after each test
 * puts the real clock back even when an expectation fails. The last test runs on real timers and
 * ends its long wait through the signal.
 */
import { afterEach, expect, it, vi } from "vitest";
import { askWhileBusy, waitWantedBy } from "./busy-service.ts";

afterEach(() => void vi.useRealTimers());

// A told wait wins over the wording: "Quota exceeded … retry in 36.5s" gives 36,500 ms, while
// quota words without a time give undefined. A 401 stays undefined despite its header, because the
// status is checked first.
it.each([
  [{ status: 429, headers: { "retry-after": "40" } }, 40_000],
  [{ status: 529, headers: { "retry-after": "Fri, 25 Dec 2026 10:00:30 GMT" } }, 30_000],
  [{ status: 429, reason: "Quota exceeded for requests per minute. Please retry in 36.5s." }, 36_500],
  [{ status: 429, reason: "Rate limit reached. Please try again in 1m2s." }, 62_000],
  [{ status: 429, reason: "Rate limit reached. Please try again in 400ms." }, 400],
  [{ status: 503 }, 5000],
  // In the midst of a reply there is no status.
  [{ reason: "Overloaded" }, 5000],
  [{ status: 429, reason: "You exceeded your current quota, check your billing details." }, undefined],
  [{ status: 401, headers: { "retry-after": "40" }, reason: "Wrong key" }, undefined],
  [{ status: 500 }, undefined],
])("after %j a service is asked again in %s ms", ({ headers, ...refusal }: { status?: number; reason?: string; headers?: Record<string, string> }, waitMs) => {
  // The date row needs this fixed clock: 10:00:30 less 10:00:00 is 30,000 ms.
  vi.useFakeTimers({ now: Date.parse("2026-12-25T10:00:00Z") });
  expect(waitWantedBy({ ...refusal, headers: new Headers(headers) })).toBe(waitMs);
});

// The last number is how often the service is asked. One that stays busy is asked four times with
// three waits of 10 s between, which fits into the 60 s that the test lets pass. An hour is above
// the default limit of 120 s, so nobody waits for it.
it.each([
  ["a service that is free again", [{ retryInMs: 10_000 }, { ok: true }], 2],
  ["one that stays busy", Array.from({ length: 9 }, () => ({ retryInMs: 10_000 })), 4],
  ["one that wants an hour", [{ retryInMs: 3_600_000 }], 1],
  ["one that refuses", [{}], 1],
  ["a reply that has begun", [{ retryInMs: 10_000, text: "Go" }], 1],
])("%s", async (_case, answers: { ok?: boolean; text?: string; retryInMs?: number }[], asked) => {
  vi.useFakeTimers();
  // The mock has already noted the running call, so the first call reads answer 0.
  const ask = vi.fn(async () => ({ ok: false, text: "", ...answers[ask.mock.calls.length - 1] }));
  const answer = askWhileBusy(ask, {});
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await answer).toMatchObject(answers[asked - 1] ?? {});
  expect(ask).toHaveBeenCalledTimes(asked);
});

it("Stop ends the waiting", async () => {
  const stop = new AbortController();
  const ask = vi.fn(async () => ({ ok: false, text: "", retryInMs: 60_000 }));
  // The abort cuts the wait of 60 s short, the loop asks a second time, and the set signal then
  // makes it return.
  await askWhileBusy(ask, { signal: stop.signal, onBusy: () => setTimeout(() => stop.abort()) });
  expect(ask).toHaveBeenCalledTimes(2);
});
