import { defineConfig } from "@playwright/test";
import { findChromium } from "./host/browser/find-chromium.ts";

const executablePath = findChromium() ?? undefined;

export default defineConfig({
  testDir: "tests/flows",
  outputDir: "test-results",
  globalSetup: "./scripts/build-for-flows.mjs",
  reporter: [["list"]],
  timeout: 240_000,
  // The agent takes a second or more for each step, several when the machine is busy.
  expect: { timeout: 30_000 },
  fullyParallel: true,
  workers: "65%",
  // On a busy machine, a browser may stand still for half a minute. What fails twice is a fault.
  retries: 1,
  use: {
    launchOptions: { executablePath },
    viewport: { width: 1440, height: 900 },
    screenshot: "only-on-failure",
    // Steps, console and requests. Its film would take as much of the processor as the flows themselves: `--trace on` makes one.
    trace: { mode: "retain-on-failure", screenshots: false, snapshots: false, sources: false },
  },
});
