// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { DeviceSpecMonitor } from "./device-spec-monitor.ts";

const desktop = "Mozilla/5.0 (X11; Linux x86_64) Chrome/140";

/**
 * Without deviceMemory the monitor has to assume a size, as in browsers that don't report it.
 */
function device(userAgent: string, deviceMemory?: number, hardwareConcurrency = 8): void {
  vi.stubGlobal("navigator", { userAgent, deviceMemory, hardwareConcurrency });
}

beforeEach(() => localStorage.clear());
afterEach(() => {
  vi.unstubAllGlobals();
  // A device with this bridge counts as Android whatever its user agent says, so a leftover would
  // change the tests that follow.
  delete window.VyraAndroidBridge;
});

// Where no memory is reported, the desktop gets 16 GB, the iPad and the Galaxy tablet 4, and the
// Pixel keeps 0. The second desktop is lite because of its 4 cores alone, as 16 GB is well above
// the limit of 6.
it.each([
  [desktop, 8, 8, { deviceModel: "Desktop PC", os: "linux", ramGb: 8, liteReason: "full_desktop" }],
  [desktop, undefined, 4, { ramGb: 16, cpuCores: 4, isLiteMode: true, liteReason: "hardware_spec" }],
  ["Mozilla/5.0 (Linux; Android 15; SM-X216B)", undefined, 8, { deviceModel: "Galaxy Tab A9+ 5G", os: "android", ramGb: 4 }],
  ["Mozilla/5.0 (Linux; Android 16; Pixel 10 Pro XL)", undefined, 8, { deviceModel: "Google Pixel 10 Pro XL", ramGb: 0, isLiteMode: true }],
  ["Mozilla/5.0 (iPad; CPU OS 18_0 like Mac OS X)", undefined, 8, { deviceModel: "iOS Device", os: "ios", ramGb: 4, isMobileOrTablet: true }],
])("knows %s", (userAgent, memory, cores, expected) => {
  device(userAgent, memory, cores);
  expect(new DeviceSpecMonitor().getSpec()).toMatchObject(expected);
});

it("believes the phone more than the browser, and a failing phone not at all", () => {
  device(desktop, 8);
  // Zero cores fail the schema, so that one field falls back to the browser's 8 while the others
  // hold.
  window.VyraAndroidBridge = { getHardwareSpecJson: () => '{"ramGb":12,"cpuCores":0,"model":"Tensor"}' };
  expect(new DeviceSpecMonitor().getSpec()).toMatchObject({ ramGb: 12, cpuCores: 8, deviceModel: "Tensor", os: "android" });
  // Text that can't be parsed discards everything the phone told, yet the bridge still marks the
  // device as Android.
  window.VyraAndroidBridge = { getHardwareSpecJson: () => "no JSON" };
  expect(new DeviceSpecMonitor().getSpec()).toMatchObject({ ramGb: 8, deviceModel: "Android Tablet / Phone" });
});

it("takes over what the owner chose in another window", () => {
  device(desktop, 8);
  const monitor = new DeviceSpecMonitor();
  const end = monitor.followOtherWindows();
  new DeviceSpecMonitor().setModeOverride("lite");
  // A browser sends this event only to the other windows, so the test sends it by hand.
  dispatchEvent(new StorageEvent("storage", { key: "daravor_device_mode_v1" }));
  expect(monitor.getSpec()).toMatchObject({ isLiteMode: true, liteReason: "user_override" });
  end();
});

describe("the watch over stalls", () => {
  let tellOfFrames: PerformanceObserverCallback | null;
  let now: number;
  let awaitFrame: FrameRequestCallback | undefined;

  beforeEach(() => {
    device(desktop, 8);
    now = 0;
    awaitFrame = undefined;
    // Only keeps the callback, which frames() runs when the next frame begins.
    vi.stubGlobal("requestAnimationFrame", (callback: FrameRequestCallback) => void (awaitFrame = callback));
    // A plain function, because an arrow function can't be called with new. The object it returns
    // takes the place of the instance.
    vi.stubGlobal("PerformanceObserver", function (callback: PerformanceObserverCallback) {
      return { observe: () => (tellOfFrames = callback), disconnect: () => (tellOfFrames = null) };
    });
  });

  /** As a browser, tells only of frames that took 50 ms or more. */
  function frames(...gaps: number[]): void {
    for (const duration of gaps) {
      const [frame, begin] = [{ duration }, awaitFrame];
      // Cleared before the callback runs, since that may ask for the following frame right away.
      awaitFrame = undefined;
      // The callback gets the time at which the frame begins. The observer hears of the frame only
      // after its duration has passed.
      begin?.(now);
      now += duration;
      if (duration >= 50) tellOfFrames?.({ getEntries: () => [frame] } as never, {} as never);
    }
  }

  it("switches lite mode on after four stalls, until the owner chooses automatic again", () => {
    const monitor = new DeviceSpecMonitor();
    monitor.startFrameStallWatchdog();
    // Each frame of 16 ms takes back the stall before it, so the count goes to 1 and back to 0
    // three times. The 3000 ms are too long to count, and the last three frames bring it to 3, one
    // short of the limit.
    frames(200, 16, 200, 16, 200, 16, 3000, 200, 200, 200);
    expect(monitor.isLiteMode()).toBe(false);
    frames(200);
    expect(monitor.getSpec()).toMatchObject({ isLiteMode: true, liteReason: "frame_stall_detected", stallCount: 4 });
    expect(tellOfFrames).toBeNull();
    // A new monitor finds the stored mark, so lite mode outlasts the one that switched it on.
    expect(new DeviceSpecMonitor().getSpec().liteReason).toBe("frame_stall_detected");

    monitor.setModeOverride("auto");
    expect(monitor.getSpec()).toMatchObject({ isLiteMode: false, liteReason: "full_desktop", stallCount: 0 });
  });

  it("sees that a busy machine draws nothing between two slow frames", () => {
    const monitor = new DeviceSpecMonitor();
    monitor.startFrameStallWatchdog();
    for (let frame = 0; frame < 4; frame++) {
      frames(200);
      // These 40 ms pass without a frame. The monitor measures from start to start, which gives
      // 240 ms and not less than 50, so no stall is taken back and the fourth one switches lite
      // mode on.
      now += 40;
    }
    expect(monitor.isLiteMode()).toBe(true);
  });

  it("leaves the owner's choice alone", () => {
    const monitor = new DeviceSpecMonitor();
    const told = vi.fn();
    monitor.subscribe(told);
    monitor.setModeOverride("full");
    monitor.startFrameStallWatchdog();
    // The count climbs to 5, but the stored "full" keeps lite mode off, and the listener hears of
    // nothing beyond the choice itself.
    frames(200, 200, 200, 200, 200);
    expect(monitor.getSpec()).toMatchObject({ isLiteMode: false, liteReason: "user_override" });
    expect(told).toHaveBeenCalledOnce();

    monitor.setModeOverride("auto");
    // The count of 5 outlives the change to automatic, but a quick frame switches nothing on. It
    // takes one stall back as the next frame begins, and the 200 ms of that one make it 5 again.
    frames(16);
    expect(monitor.isLiteMode()).toBe(false);
    frames(200);
    expect(monitor.getSpec()).toMatchObject({ isLiteMode: true, stallCount: 5 });
  });
});
