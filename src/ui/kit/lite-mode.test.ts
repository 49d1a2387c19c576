// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { deviceSpecMonitor } from "#models/local/device-spec-monitor.ts";
import { followLiteMode } from "./lite-mode.ts";

test("the page is marked for as long as lite mode is on", () => {
  const isMarked = () => document.documentElement.hasAttribute("data-lite");
  // Set before following begins, so the first check shows that the page is marked at once and not
  // only at the next change.
  deviceSpecMonitor.setModeOverride("lite");
  const stop = followLiteMode();
  expect(isMarked()).toBe(true);
  // This change has to arrive through the subscription.
  deviceSpecMonitor.setModeOverride("full");
  expect(isMarked()).toBe(false);
  stop();
});
