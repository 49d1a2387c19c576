import { z } from "zod";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { observable, type Listener, type MutableObservable, type Observable } from "#platform/state/observable.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";

export interface DeviceSpec {
  deviceModel: string;
  os: "android" | "ios" | "macos" | "linux" | "windows";
  isMobileOrTablet: boolean;
  /** 0 when nothing reports it. */
  ramGb: number;
  cpuCores: number;
  screenWidth: number;
  /** The interface runs in a lighter way. */
  isLiteMode: boolean;
  liteReason: "full_desktop" | "user_override" | "hardware_spec" | "frame_stall_detected";
  /** The stalls with which the watchdog switched lite mode on. */
  stallCount: number;
}

type Device = Omit<DeviceSpec, "isLiteMode" | "liteReason" | "stallCount">;

const phoneSpecSchema = z.object({
  ramGb: z.number().positive().optional().catch(undefined),
  cpuCores: z.number().positive().optional().catch(undefined),
  model: z.string().min(1).optional().catch(undefined),
});

/** "lite" or "full"; nothing stored means automatic. */
const modeKey = "daravor_device_mode_v1";
const autoLiteKey = "daravor_auto_lite_from_stall";

const stallsUntilLite = 4;
/** Each frame in time takes one stall back. */
const quickFrameMs = 50;

/** What kind of device this is, and whether the interface runs in lite mode on it. */
export class DeviceSpecMonitor implements Observable<DeviceSpec> {
  #state: MutableObservable<DeviceSpec> | undefined;
  #isWatching = false;

  getState(): DeviceSpec {
    return this.#spec.getState();
  }

  getSpec(): DeviceSpec {
    return this.getState();
  }

  isLiteMode(): boolean {
    return this.getState().isLiteMode;
  }

  subscribe(listener: Listener<DeviceSpec>): () => void {
    return this.#spec.subscribe(listener);
  }

  /** The owner's choice. Only "auto" forgets that the device once stalled. */
  setModeOverride(mode: "lite" | "full" | "auto"): void {
    if (mode === "auto") {
      keyValueStore.remove(modeKey);
      keyValueStore.remove(autoLiteKey);
    } else {
      keyValueStore.write(modeKey, mode);
    }
    this.#spec.update(this.detectInitialSpecs());
  }

  /** The owner chooses in one window, and means all. Gives back what ends that. */
  followOtherWindows(): () => void {
    const ends = [modeKey, autoLiteKey].map((key) =>
      keyValueStore.onChange(key, () => this.#spec.update(this.detectInitialSpecs())),
    );
    return () => ends.forEach((end) => end());
  }

  detectInitialSpecs(): DeviceSpec {
    const device = detectDevice();
    return { ...device, ...liteMode(device), stallCount: 0 };
  }

  /** Switches lite mode on when the screen stalls again and again. Runs once, until lite mode is on. */
  startFrameStallWatchdog(): void {
    if (this.#isWatching) return;
    this.#isWatching = true;
    let stalls = 0;
    let lastFrame: number | null = null;

    // The time between two slow frames doesn't tell how many quick ones there were: a busy machine draws none in it.
    const followFrame = (time: number) => {
      if (lastFrame !== null && time - lastFrame < quickFrameMs) stalls -= 1;
      lastFrame = stalls > 0 ? time : null;
      if (stalls > 0 && !this.isLiteMode()) requestAnimationFrame(followFrame);
    };

    // The browser tells of slow frames only. To ask for every frame would keep it drawing while nothing moves.
    const observer = new PerformanceObserver((frames) => {
      for (const { duration } of frames.getEntries()) {
        if (duration <= 145 || duration >= 2500 || document.visibilityState !== "visible") continue;
        stalls += 1;
        if (stalls >= stallsUntilLite) this.#goLite(stalls);
        else if (stalls === 1) requestAnimationFrame(followFrame);
      }
      if (this.isLiteMode()) observer.disconnect();
    });
    if (!this.isLiteMode()) observer.observe({ type: "long-animation-frame" });
  }

  #goLite(stalls: number): void {
    if (this.isLiteMode() || keyValueStore.read(modeKey) === "full") return;
    keyValueStore.write(autoLiteKey, "true");
    this.#spec.update((spec) => ({
      ...spec, isLiteMode: true, liteReason: "frame_stall_detected", stallCount: spec.stallCount + stalls,
    }));
  }

  /** Made with the first use, so that importing the service reads nothing. */
  get #spec(): MutableObservable<DeviceSpec> {
    return (this.#state ??= observable(this.detectInitialSpecs()));
  }
}

export const deviceSpecMonitor = new DeviceSpecMonitor();

function liteMode({ isMobileOrTablet, ramGb, cpuCores }: Pick<DeviceSpec, "isMobileOrTablet" | "ramGb" | "cpuCores">) {
  const chosen = keyValueStore.read(modeKey);
  if (chosen === "lite" || chosen === "full") return { isLiteMode: chosen === "lite", liteReason: "user_override" } as const;
  if (isMobileOrTablet || ramGb <= 6 || cpuCores <= 4) return { isLiteMode: true, liteReason: "hardware_spec" } as const;
  if (keyValueStore.read(autoLiteKey) === "true") return { isLiteMode: true, liteReason: "frame_stall_detected" } as const;
  return { isLiteMode: false, liteReason: "full_desktop" } as const;
}

/** What the browser and, in the phone app, the phone tell of the device. */
function detectDevice(): Device {
  if (typeof window === "undefined") {
    return { deviceModel: "Desktop PC", os: "windows", isMobileOrTablet: false, ramGb: 16, cpuCores: 8, screenWidth: 1920 };
  }
  const { userAgent, hardwareConcurrency } = navigator;
  const isAndroid = /android/i.test(userAgent) || getPhoneBridge() !== null;
  const isIos = /iPhone|iPad|iPod/.test(userAgent);
  const isMobileOrTablet = isAndroid || isIos || /mobile|tablet|wv|sm-x|sm-t|galaxy|pixel/i.test(userAgent);

  const phone = phoneSpec();
  const ramGb = phone.ramGb ?? (navigator as { deviceMemory?: number }).deviceMemory ?? 0;
  const model = phone.model ?? (isAndroid ? "Android Tablet / Phone" : isIos ? "iOS Device" : "Desktop PC");
  return {
    ...namedDevice(userAgent, model, ramGb, isMobileOrTablet),
    os: isAndroid ? "android" : isIos ? "ios" : desktopSystem(userAgent),
    isMobileOrTablet,
    cpuCores: phone.cpuCores ?? (hardwareConcurrency || 4),
    screenWidth: window.innerWidth || 1280,
  };
}

function phoneSpec(): z.infer<typeof phoneSpecSchema> {
  try {
    return phoneSpecSchema.parse(JSON.parse(getPhoneBridge()?.getHardwareSpecJson?.() ?? "{}"));
  } catch {
    return {};
  }
}

function namedDevice(userAgent: string, deviceModel: string, ramGb: number, isMobileOrTablet: boolean) {
  if (/SM-X21|SM-X|Tab.*A9/i.test(userAgent) || /SM-X21/i.test(deviceModel)) {
    return { deviceModel: "Galaxy Tab A9+ 5G", ramGb: ramGb || 4 };
  }
  if (userAgent.includes("Pixel 10")) return { deviceModel: "Google Pixel 10 Pro XL", ramGb };
  return { deviceModel, ramGb: ramGb || (isMobileOrTablet ? 4 : 16) };
}

function desktopSystem(userAgent: string): DeviceSpec["os"] {
  if (userAgent.includes("Mac")) return "macos";
  return userAgent.includes("Linux") ? "linux" : "windows";
}
