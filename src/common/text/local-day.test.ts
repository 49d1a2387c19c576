/*
 * Checks one moment in two time zones.
 */
import { afterEach, expect, it, vi } from "vitest";
import { localDay, localMinute } from "./local-day.ts";

// Otherwise the last zone would stay set.
afterEach(() => void vi.unstubAllEnvs());

it.each([
  ["America/Los_Angeles", "2026-02-28 16:05"],
  ["Pacific/Auckland", "2026-03-01 13:05"],
])("%s", (zone, minute) => {
  vi.stubEnv("TZ", zone);
  // Months count from 0: this is 1 March, still 28 February in Los Angeles.
  const time = Date.UTC(2026, 2, 1, 0, 5);
  expect([localMinute(time), localDay(new Date(time))]).toEqual([minute, minute.slice(0, 10)]);
});
