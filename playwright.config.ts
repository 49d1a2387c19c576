import { defineConfig } from "@playwright/test";
import { addressBarFeatures } from "./host/browser/browser-process.ts";
import { lightChromium } from "./tests/world/chromium-for-tests.ts";

/** Chromium obeys only the last such switch, so these of Playwright's own stand here again. */
const unwantedFeatures = [
  "AvoidUnnecessaryBeforeUnloadCheckSync", "DestroyProfileOnBrowserClose", "HttpsUpgrades", "HttpsFirstBalancedModeAutoEnable", "LensOverlay",
  "MediaRouter", "PaintHolding", "SuppressFullscreenFromUnfocusedView", "ThirdPartyStoragePartitioning", "AvoidCorsURLLoaderRestartOnRedirect",
  "TcpPortRandomizationWin", "OptimizationHints", "NetworkTimeServiceQuerying", "AimEnabled", "PreconnectToSearch",
];

export default defineConfig({
  testDir: "tests/flows",
  outputDir: "test-results",
  globalSetup: "./scripts/build-for-flows.mjs",
  reporter: [["list"]],
  timeout: 240_000,
  // The agent takes a second or more for each step. On a busy machine, the first page of a browser alone may take half a minute.
  expect: { timeout: 60_000 },
  fullyParallel: true,
  workers: "80%",
  // On a busy machine, a browser may stand still for half a minute. What fails twice is a fault.
  retries: 1,
  use: {
    launchOptions: { executablePath: lightChromium(), args: [`--disable-features=${[...unwantedFeatures, ...addressBarFeatures].join()}`] },
    viewport: { width: 1440, height: 900 },
    // Without a graphics card, what moves takes a fifth of the processor. A flow about movement asks for it.
    contextOptions: { reducedMotion: "reduce" },
    screenshot: "only-on-failure",
    // Steps, console and requests. Its film would take as much of the processor as the flows themselves: `--trace on` makes one.
    trace: { mode: "retain-on-failure", screenshots: false, snapshots: false, sources: false },
  },
});
