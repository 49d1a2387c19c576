import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { DeviceSpec } from "./device-spec-monitor.ts";
import type { ThermalSample } from "./gpu-telemetry.ts";
import { defaultRolePins, tierOfDevice, type HostTier } from "./host-tiers.ts";
import { defaultOllamaAddress } from "./ollama-server.ts";

export type WorkflowRole = "daily_multimodal" | "vision_video" | "repo_coding" | "sparse_moe_seeder";
export type LlmMode = "managed_cloud" | "byok" | "local_llm";

const rolePinsSchema = z.object({
  dailyResidentModel: z.string(),
  visionVideoModel: z.string(),
  codingRepoModel: z.string(),
  sparseMoeSeederModel: z.string(),
});

/** The model for each kind of local work. */
export type RolePins = z.infer<typeof rolePinsSchema>;

const keptSchema = z.object({
  ollamaEndpoint: z.string(),
  installedOllamaModels: entriesOf(z.string()),
  activeOllamaModel: z.string(),
  recommendedOllamaModel: z.string(),
  /** The model that the owner chose by name, or "". */
  userOverrideModel: z.string(),
  autoEscalateToCloud: z.boolean(),
  splitBrainWorkerLocal: z.boolean(),
  autoRouteBySessionRole: z.boolean(),
  rolePins: rolePinsSchema,
  llmMode: z.enum(["managed_cloud", "byok", "local_llm"]),
  /** Whether heat may set the thermal record's throttle flag. */
  autoCoolProtectionEnabled: z.boolean(),
  showThermalInHeaderAlways: z.boolean(),
  hideOllamaConsoleWindow: z.boolean(),
});

/** What outlasts the run. */
type KeptHostFields = z.infer<typeof keptSchema>;

export function keptFieldsOf(profile: KeptHostFields): KeptHostFields {
  const names = Object.keys(keptSchema.shape) as (keyof KeptHostFields)[];
  return Object.fromEntries(names.map((name) => [name, profile[name]])) as KeptHostFields;
}

const storedHostSchema = keptSchema.extend({
  rolePins: rolePinsSchema.partial(),
  /** Measured, so that the next start needn't guess which models fit. */
  thermal: z.object({ vramTotalMb: z.number() }),
}).partial();

type StoredHost = z.infer<typeof storedHostSchema>;

export const storedHost = storedRecord<StoredHost>({ key: "daravor_local_host_v1", schema: storedHostSchema, initial: {} });

export interface LocalModelVerification {
  ok: boolean;
  model: string;
  /** The model's answer, or why there is none. */
  replyText: string;
  durationMs: number;
  testedAt: number;
}

/** This machine as a host for local models. */
export interface LocalHostProfile extends KeptHostFields, HostTier {
  ramGb: number;
  cpuThreads: number;
  hasWebGpu: boolean;
  estimatedVramGb: number;
  maxDomElements: number;
  /** A graphics processor is there and measured. Missing until it was asked, or a heartbeat told of it. */
  hasMeasuredGpu?: boolean;
  /** Apple's chips work on models in the computer's own memory as fast as a graphics card does in its own. */
  hasAppleChip?: boolean;
  /** The server answered the last time it was asked. */
  ollamaOnline: boolean;
  /** What each installed model takes on disk, as far as the server says. */
  installedModelBytes: Readonly<Record<string, number | undefined>>;
  lastProbedAt: number;
  /** 25 without a server, 50 without models, 75 with models, 100 after a successful test. */
  setupProgressPct: number;
  thermal: ThermalSample;
  lastTestVerification: LocalModelVerification | null;
}

interface HostFacts {
  device: DeviceSpec;
  hasWebGpu: boolean;
  /** The page stands in somebody's website, for its visitors. */
  isWebEmbed: boolean;
  stored: StoredHost;
  now: number;
}

export function firstHostProfile({ device, hasWebGpu, isWebEmbed, stored, now }: HostFacts): LocalHostProfile {
  const ramGb = Math.max(2, device.ramGb || 16);
  const cpuThreads = Math.max(2, device.cpuCores || 8);
  const tier = tierOfDevice(device, ramGb, cpuThreads, isWebEmbed);
  const vramGb = stored.thermal?.vramTotalMb ? inGb(stored.thermal.vramTotalMb) : tier.estimatedVramGb;
  const { thermal: _, ...kept } = stored;
  return {
    ollamaEndpoint: defaultOllamaAddress,
    installedOllamaModels: [],
    activeOllamaModel: tier.recommendedOllamaModel,
    userOverrideModel: "",
    autoEscalateToCloud: true,
    splitBrainWorkerLocal: true,
    autoRouteBySessionRole: true,
    llmMode: "managed_cloud",
    autoCoolProtectionEnabled: true,
    showThermalInHeaderAlways: true,
    hideOllamaConsoleWindow: true,
    ...kept,
    ...tier,
    rolePins: fittingPins({ ...defaultRolePins(tier.tierNumber, ramGb, vramGb), ...stored.rolePins }, vramGb),
    ramGb,
    cpuThreads,
    hasWebGpu,
    ollamaOnline: false,
    installedModelBytes: {},
    lastProbedAt: now,
    setupProgressPct: 25,
    thermal: {
      // Stands in until the first figures come.
      gpuTempC: 48, gpuTempF: 118, gpuLoadPercent: 4, vramUsedMb: 900, vramTotalMb: 8188, gpuPowerWatts: 18,
      gpuName: "Dedicated GPU", sysRamUsedGb: 10, sysRamTotalGb: ramGb, cpuLoadPercent: 6,
      thermalState: "cool", autoThrottledByHeat: false, updatedAt: now,
    },
    lastTestVerification: null,
  };
}

function fittingPins(pins: RolePins, vramGb: number): RolePins {
  const isTooLarge = vramGb < 14 && pins.codingRepoModel === "qwen3.5:9b";
  return isTooLarge ? { ...pins, codingRepoModel: pins.dailyResidentModel } : pins;
}

/** Megabytes as gigabytes with one decimal. */
export function inGb(megabytes: number): number {
  return Math.round((megabytes / 1024) * 10) / 10;
}
