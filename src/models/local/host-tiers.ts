/*
 * Sorts a machine into one of five tiers by its kind, memory and processor threads, and picks
 * default models to match. The first estimate goes by what the page knows of the device, a later
 * one by what the shell measured. The tier number then leads to the models for each role, where
 * graphics memory matters only for coding on the highest tier.
 */
import type { DeviceSpec } from "./device-spec-monitor.ts";
import type { RolePins } from "./host-profile.ts";

export interface HostTier {
  tierId: "tier0_web_embed" | "tier1_mobile_gateway" | "tier2_legacy_pc" | "tier3_standard_pc" | "tier4_workstation_host";
  tierNumber: 0 | 1 | 2 | 3 | 4;
  label: string;
  shortBadge: string;
  /** "none" where the device runs no models. */
  recommendedOllamaModel: string;
}

/**
 * These objects are shared, so the functions below spread them into new ones rather than add
 * fields to them.
 */
const tiers = {
  embed: tier(0, "tier0_web_embed", "Tier 0: Web Embed / Edge Client", "Tier 0 · Web Embed", "none"),
  mobile: tier(1, "tier1_mobile_gateway", "Tier 1: Mobile Gateway (Zero Local LLM RAM)", "Tier 1 · Mobile Gateway", "none"),
  legacy: tier(2, "tier2_legacy_pc", "Tier 2: Legacy PC", "Tier 2 · Legacy PC", "qwen3-vl:2b"),
  standard: tier(3, "tier3_standard_pc", "Tier 3: Standard PC", "Tier 3 · Standard PC", "qwen3.5:4b"),
  workstation: tier(4, "tier4_workstation_host", "Tier 4: Workstation Host", "Tier 4 · Workstation", "gemma4:e4b-it-qat"),
};

/**
 * The types don't check that number and id belong together, nor would they notice label and badge
 * swapped.
 */
function tier(
  tierNumber: HostTier["tierNumber"], tierId: HostTier["tierId"], label: string, shortBadge: string, recommendedOllamaModel: string,
): HostTier {
  return { tierId, tierNumber, label, shortBadge, recommendedOllamaModel };
}

type TierOfDevice = HostTier & { maxDomElements: number; estimatedVramGb: number };

/**
 * The order of the checks matters: an embed stays tier 0 on any device, and a tablet with 16 GB
 * stays tier 1. Otherwise 8 GB gives tier 2, 12 GB tier 3, and 16 GB tier 4 with 8 threads but
 * tier 3 with 4.
 */
export function tierOfDevice({ isMobileOrTablet }: DeviceSpec, ramGb: number, cpuThreads: number, isWebEmbed: boolean): TierOfDevice {
  if (isWebEmbed) return { ...tiers.embed, maxDomElements: 45, estimatedVramGb: 0 };
  if (isMobileOrTablet || ramGb < 6) return { ...tiers.mobile, maxDomElements: 40, estimatedVramGb: 0 };
  if (ramGb <= 8) return { ...tiers.legacy, maxDomElements: 50, estimatedVramGb: 2 };
  if (ramGb >= 16 && cpuThreads >= 8) {
    return { ...tiers.workstation, maxDomElements: 55, estimatedVramGb: ramGb >= 32 ? 12 : 8 };
  }
  return { ...tiers.standard, maxDomElements: 55, estimatedVramGb: 6 };
}

/** The tier by what the shell measured, or null when that is too little to tell. */
export function tierOfMeasuredHost(ramGb: number, cpuThreads: number): (HostTier & { estimatedVramGb: number }) | null {
  // Here 28 GB are enough for the estimate of 12 GB of graphics memory, where the first estimate
  // asks for 32.
  if (ramGb >= 16 && cpuThreads >= 8) return { ...tiers.workstation, estimatedVramGb: ramGb >= 28 ? 12 : 8 };
  return ramGb > 8 ? { ...tiers.standard, estimatedVramGb: 6 } : null;
}

export function defaultRolePins(tierNumber: number, ramGb: number, vramGb: number): RolePins {
  if (tierNumber <= 2 || ramGb <= 8) {
    return rolePins("qwen3-vl:2b", "qwen3-vl:2b", "qwen2.5-coder:1.5b", "qwen3.5:4b");
  }
  if (tierNumber === 3 || ramGb < 16) {
    return rolePins("qwen3.5:4b", "gemma4:e2b", "qwen3.5:4b", "gemma4:e4b-it-qat");
  }
  // The same limit of 14 GB is used in the host profile, which replaces a stored pin on the larger
  // model when the memory is below it.
  const coding = vramGb >= 14 ? "qwen3.5:9b" : "gemma4:e4b-it-qat";
  return rolePins("gemma4:e4b-it-qat", "gemma4:e4b-it-qat", coding, "qwen3-vl:30b-a3b-instruct");
}

/**
 * Four plain strings in a fixed order: the compiler wouldn't notice two of them swapped.
 */
function rolePins(daily: string, vision: string, coding: string, seeder: string): RolePins {
  return { dailyResidentModel: daily, visionVideoModel: vision, codingRepoModel: coding, sparseMoeSeederModel: seeder };
}
