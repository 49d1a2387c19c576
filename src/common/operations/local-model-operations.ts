import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const prioritySchema = z.enum(["P1", "P2"]);
const acquireSchema = z.object({
  requestId: z.string(),
  priority: prioritySchema,
  callerLabel: z.string(),
  botId: z.string(),
  workflowRole: z.string(),
  /** The lease ends by itself after this time. */
  leaseMaxHoldMs: z.number().positive().max(24 * 60 * 60 * 1000),
  preferredWorkerId: z.string().optional(),
});
const releaseSchema = z.object({ leaseId: z.string(), reason: z.string() });
const cancelSchema = z.object({ requestId: z.string(), reason: z.string() });
const serveSchema = z.object({ modelId: z.string().min(1), contextTokens: z.number().int().positive().max(1_000_000) });
const daemonModeSchema = z.enum(["stop_daemon", "silent_background", "visible_console"]);

/** "P1" for steps of a running task, "P2" for what the studio learns beside it. */
export type GpuPriority = z.infer<typeof prioritySchema>;
export type GpuSlotDemand = z.infer<typeof acquireSchema>;
export type ServeModelRequest = z.infer<typeof serveSchema>;
export type OllamaDaemonMode = z.infer<typeof daemonModeSchema>;

/** Not granted without `ok` and a `leaseId`. Where the work is placed is left out by a shell that places nothing. */
export interface GpuSlotAnswer {
  ok: boolean;
  leaseId?: string;
  reason?: string;
  requestId?: string;
  priority?: GpuPriority;
  queueWaitMs?: number;
  promotedByStarvation?: boolean;
  computeLane?: string;
  lane3Endpoint?: string;
  assignedWorkerId?: string;
  assignedEndpoint?: string;
  cudaVisibleDevices?: string;
}

export interface HardwareProfile {
  totalMemoryGb: number;
  freeMemoryGb: number;
  cpuCores: number;
  cpuModel: string;
}

/** One step on the way to a model that is ready for use. */
export interface ModelSetupProgress {
  modelId: string;
  step: "checking" | "installing_runtime" | "pulling_model" | "unloading_previous" | "deleting_previous" | "completed";
  percent: number;
  detail: string;
}

/** How far the engine for sparse models is. */
export interface EngineSetupProgress {
  percent: number;
  detail: string;
}

export interface LlamaCppInstallResult {
  /** Nothing failed. Whether the engine is there, `installed` tells. */
  ok: boolean;
  installed: boolean;
  binaryPath: string | null;
  installDir: string;
  version: string | null;
  /** The graphics processors that it can use. */
  devices: string[];
  hasCuda: boolean;
  hasVulkan: boolean;
  /** It can keep the experts of a sparse model in system memory. */
  hasCpuMoeFlag: boolean;
  installSource: string | null;
  error?: string;
}

/** Where the engine answers, by OpenAI's protocol. */
export interface EngineAddress {
  address: string;
  apiKey: string;
}

/** How busy and how warm the machine is. What it can't measure is missing. */
export interface HeartbeatSample {
  timestamp?: number;
  cpuPct?: number;
  ramUsedMb?: number;
  ramTotalMb?: number;
  /** A graphics processor is there and measured. */
  gpuAvailable?: boolean;
  gpuName?: string;
  gpuTempC?: number;
  gpuLoadPct?: number;
  gpuPowerWatts?: number;
  vramUsedMb?: number;
  vramTotalMb?: number;
  vramUsedPct?: number;
}

export interface CircuitBreakerState {
  /** The machine is too busy or too hot: what can wait, waits. */
  throttled: boolean;
  reason?: string | undefined;
  since?: number;
}

export interface LocalModelOperations {
  getVoiceHardwareProfile(): Promise<HardwareProfile>;

  /** Answers when the machine's one slot is granted or refused. */
  gpuAcquireSlot(demand: GpuSlotDemand): Promise<GpuSlotAnswer>;
  gpuReleaseSlot(lease: z.infer<typeof releaseSchema>): Promise<void>;
  /** Refuses a waiting request, or takes back a slot that was granted to it just now. */
  gpuCancelWaiter(request: z.infer<typeof cancelSchema>): Promise<void>;
  /** Refuses every waiting request, with this reason. */
  evictAllGpuWaiters(reason: string): Promise<void>;
  /** For how long no window has used the slot. */
  gpuGetIdleMs(): Promise<number>;

  /** Where it can't be done, as without Ollama on this machine, the error tells the owner what to do. */
  ollamaSetDaemonMode(mode: OllamaDaemonMode): Promise<Outcome>;
  /** Starts Ollama and downloads the model; "onOllamaSetupProgress" tells how far that is. */
  ollamaAutoSetup(request: { modelId: string }): Promise<Outcome>;
  /** Ends the downloads that this window began. What has come of them is kept. */
  ollamaCancelSetup(): Promise<void>;

  /** Takes the engine that is there, else downloads it; "onLlamaCppSetupProgress" tells how far that is. */
  llamaCppInstallEngine(options: { forceGithubDownload: boolean }): Promise<LlamaCppInstallResult>;
  llamaCppFindEngine(): Promise<LlamaCppInstallResult>;
  /** Loads the model from Ollama's files in place of the one before. Where that fails, Ollama can still run it. */
  llamaCppServeModel(request: ServeModelRequest): Promise<Outcome<EngineAddress>>;
  llamaCppGetModelInMemory(): Promise<string | null>;
  /** Frees the memory, unless another window is at work. */
  llamaCppUnloadModel(): Promise<void>;
}

export interface LocalModelEvents {
  onOllamaSetupProgress: ModelSetupProgress;
  onLlamaCppSetupProgress: EngineSetupProgress;
  onSystemHeartbeat: { sample: HeartbeatSample; circuitBreaker: CircuitBreakerState };
}

export const localModelArguments: ArgumentSchemas<LocalModelOperations> = {
  getVoiceHardwareProfile: z.tuple([]),
  gpuAcquireSlot: z.tuple([acquireSchema]),
  gpuReleaseSlot: z.tuple([releaseSchema]),
  gpuCancelWaiter: z.tuple([cancelSchema]),
  evictAllGpuWaiters: z.tuple([z.string()]),
  gpuGetIdleMs: z.tuple([]),
  ollamaSetDaemonMode: z.tuple([daemonModeSchema]),
  ollamaAutoSetup: z.tuple([z.object({ modelId: z.string().min(1) })]),
  ollamaCancelSetup: z.tuple([]),
  llamaCppInstallEngine: z.tuple([z.object({ forceGithubDownload: z.boolean() })]),
  llamaCppFindEngine: z.tuple([]),
  llamaCppServeModel: z.tuple([serveSchema]),
  llamaCppGetModelInMemory: z.tuple([]),
  llamaCppUnloadModel: z.tuple([]),
};
