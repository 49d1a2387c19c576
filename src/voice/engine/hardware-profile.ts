/*
 * Finds out what the machine has and decides whether the local voice can run on it, and in which
 * precision. The measured values go through `tiersOf`, then into the labels, and end as a new
 * profile on the engine, which is published. Installing the phone pack goes the same way again,
 * because the stored mark is one of the inputs of that decision.
 */
import { deviceSpecMonitor } from "#models/local/device-spec-monitor.ts";
import { readHardware } from "#models/local/read-hardware.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import type { VoiceHardwareProfile } from "../voice-types.ts";
import type { StatusMethods, VoiceEngine } from "./engine-context.ts";

/**
 * Only the text "true" under this key counts as installed. Under another key, phones that have the
 * mark would lose it.
 */
const phonePackKey = "daravor_mobile_q4_installed_v1";

type Machine = Pick<VoiceHardwareProfile, "cpuCores" | "cpuModel" | "totalMemoryGb" | "hasWebGpu" | "mobileQ4Installed"> & { kind: "desktop" | "phone" | "watch" };
type Tiers = Pick<VoiceHardwareProfile, "canRunLocalNeural" | "hardwareTier" | "recommendedTier" | "precision">;

export function createHardwareProfile(engine: VoiceEngine): Pick<StatusMethods, "assessHardwareCapability" | "installMobileQ4VoicePack"> {
  // The caller gets no promise; how the installation goes is seen in the status.
  return { assessHardwareCapability, installMobileQ4VoicePack: () => void installPhonePack() };

  async function assessHardwareCapability(): Promise<VoiceHardwareProfile> {
    const { deviceModel, isMobileOrTablet } = deviceSpecMonitor.getSpec();
    const machine = await measureMachine();
    const tiers = tiersOf(machine);
    // The old profile stays in place until all is measured, and is then replaced as a whole.
    engine.hardwareProfile = {
      ...tiers,
      checked: true,
      deviceModel: deviceModel || (isMobileOrTablet ? "Mobile / Tablet" : "Desktop PC"),
      installedPackLabel: packLabel(machine, tiers),
      badgeText: badgeText(deviceModel, machine, tiers),
      mobileQ4Installed: machine.mobileQ4Installed,
      cpuCores: machine.cpuCores,
      cpuModel: machine.cpuModel,
      totalMemoryGb: machine.totalMemoryGb,
      hasWebGpu: machine.hasWebGpu,
    };
    // Comes after the assignment, because the status reads the profile from the engine.
    engine.emitStatus();
    return engine.hardwareProfile;
  }

  /** The model loads only on a phone that says it has it. */
  async function installPhonePack(): Promise<void> {
    // The mark has to be written before the assessment, which otherwise finds that this phone
    // can't run the local voice.
    keyValueStore.write(phonePackKey, "true");
    await assessHardwareCapability();
    engine.initKokoroWorker(true);
    const stop = engine.subscribe(({ kokoroState }) => {
      // States in between are passed over; the first final one ends the subscription.
      if (kokoroState !== "ready" && kokoroState !== "error") return;
      stop();
      if (kokoroState === "ready") return;
      // After a failed load the mark is taken back and the tiers are worked out again, so the
      // phone returns to the cloud voice.
      keyValueStore.remove(phonePackKey);
      void assessHardwareCapability();
    });
  }
}

async function measureMachine(): Promise<Machine> {
  const { isMobileOrTablet, cpuCores, ramGb, deviceModel } = deviceSpecMonitor.getSpec();
  // A watch is recognised before a phone. Outside a browser, `navigator` and `location` may be
  // missing.
  const isWatch = /watch|wearos|tizen|bangle/i.test(globalThis.navigator?.userAgent ?? "") || (globalThis.location?.pathname.startsWith("/watch") ?? false);
  const kind = isWatch ? "watch" : isMobileOrTablet ? "phone" : "desktop";
  const measured = await readHardware();
  // Zero and empty text count as not measured, hence `||`. If nothing is known, 4 cores and 8 GB
  // are assumed: enough for "high_q8" on a desktop, too few cores for a flagship phone.
  return {
    kind,
    cpuCores: measured?.cpuCores || cpuCores || 4,
    totalMemoryGb: measured?.totalMemoryGb || ramGb || 8,
    cpuModel: measured?.cpuModel || deviceModel || "Multi-Core Processor",
    hasWebGpu: kind === "desktop" && (await hasGraphicsAdapter()),
    mobileQ4Installed: keyValueStore.read(phonePackKey) === "true",
  };
}

async function hasGraphicsAdapter(): Promise<boolean> {
  const { gpu } = (globalThis.navigator ?? {}) as { gpu?: { requestAdapter(): Promise<unknown> } };
  // No WebGPU, no adapter and a failed request all give false.
  return Boolean(await gpu?.requestAdapter().catch(() => null));
}

function tiersOf({ kind, totalMemoryGb: memory, cpuCores: cores, hasWebGpu, mobileQ4Installed }: Machine): Tiers {
  if (kind !== "desktop") {
    // A watch is never a flagship, whatever its memory. A phone with 8 GB and 6 cores is one, but
    // runs the local voice only with the pack.
    const isFlagship = kind === "phone" && memory >= 8 && cores >= 6;
    const canRunLocalNeural = isFlagship && mobileQ4Installed;
    return {
      canRunLocalNeural,
      hardwareTier: isFlagship ? "tier2_flagship_mobile" : "tier1_lite_mobile",
      recommendedTier: canRunLocalNeural ? "lite_q4" : "cloud_live_fallback",
      precision: "q8",
    };
  }
  const isStrong = memory >= 11 && cores >= 6;
  const canRunLocalNeural = memory >= 3.5 && cores >= 2;
  // A graphics adapter alone is enough for the best tier. Without one, 16 GB and 8 cores give
  // "ultra_fp32", 8 GB and 4 cores "high_q8", 4 GB and 4 cores "lite_q4".
  const bestTier = hasWebGpu || isStrong ? "ultra_fp32" : memory >= 6 && cores >= 4 ? "high_q8" : "lite_q4";
  // Too little memory outweighs an adapter: 3 GB gives the cloud, and so "q8" below.
  const recommendedTier = canRunLocalNeural ? bestTier : "cloud_live_fallback";
  return {
    canRunLocalNeural,
    hardwareTier: hasWebGpu && isStrong ? "tier4_workstation_fp32" : "tier3_desktop_q8",
    recommendedTier,
    // Four bits save nothing: that file is three times as large as the one of eight.
    precision: recommendedTier === "ultra_fp32" ? "fp32" : "q8",
  };
}

function packLabel({ mobileQ4Installed }: Machine, { hardwareTier, precision }: Tiers): string {
  if (hardwareTier === "tier1_lite_mobile") return "0 MB Local ONNX (RAM Guard Active • Native OS + Cloud HD)";
  if (hardwareTier === "tier2_flagship_mobile") {
    return mobileQ4Installed ? "92 MB Q8 Mobile Neural Pack + Gemini 3.8 HD" : "Gemini 3.8 HD Active (92 MB Q8 Offline Pack Ready)";
  }
  return precision === "fp32" ? "326 MB FP32 Studio Pack + Gemini 3.8 HD" : "92 MB Q8 Multi-Thread Neural Pack + Gemini 3.8 HD";
}

function badgeText(deviceModel: string, machine: Machine, tiers: Tiers): string {
  // Leaves a bracket open that both endings close. 15.87 is shown as 15.9, and 16.0 as 16.
  const memory = `${deviceModel} (${Number(machine.totalMemoryGb.toFixed(1))}GB RAM`;
  if (tiers.hardwareTier === "tier1_lite_mobile") return `${memory} • Tier 1 Lite Guard) — Zero-RAM Native Voice + Gemini 3.8 HD Stream`;
  const more = tiers.hardwareTier === "tier2_flagship_mobile" ? " • Tier 2 Flagship" : machine.hasWebGpu ? " • WebGPU" : "";
  return `${memory} • ${machine.cpuCores} Cores${more}) — ${packLabel(machine, tiers)}`;
}
