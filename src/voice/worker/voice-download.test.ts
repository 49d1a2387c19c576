// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from "vitest";
import { deviceSpecMonitor, type DeviceSpec } from "#models/local/device-spec-monitor.ts";
import { createVoiceEngine } from "../voice-parts.ts";

it("tries again as soon as the owner asks for the voice again", async () => {
  // A fixed desktop profile keeps the result independent of the computer that runs the test.
  vi.spyOn(deviceSpecMonitor, "getSpec").mockReturnValue({ isMobileOrTablet: false, cpuCores: 8, ramGb: 16 } as DeviceSpec);
  const start = vi.fn<() => void>();
  vi.stubGlobal("Worker", class {
    onerror = (_event: { message: string }) => {};
    constructor() {
      start();
    }
    /**
     * The failure comes in a later turn, as a real worker's would, and reaches whichever handler
     * has been set on `onerror` by then.
     */
    postMessage = () => void setTimeout(() => this.onerror({ message: "offline" }));
    terminate = () => {};
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const engine = createVoiceEngine();
  // The second round passes only if the failed worker was let go: asking again must start another
  // one.
  for (const times of [1, 2]) {
    engine.installMobileQ4VoicePack();
    await vi.waitFor(() => expect(start).toHaveBeenCalledTimes(times));
    await vi.waitFor(() => expect(engine.getStatus()).toMatchObject({ kokoroState: "error", hardwareProfile: { mobileQ4Installed: false } }));
  }
});
