import type { EngineSetupProgress, LlamaCppInstallResult } from "#common/operations/local-model-operations.ts";
import type { RolePins } from "#models/local/host-profile.ts";
import { observable } from "#platform/state/observable.ts";

/** The owner chose another model while one is installed: what shall become of that? */
export interface ModelSwapRequest {
  targetModelId: string;
  targetTierLabel: string;
  previousModelId: string;
  rolePins?: RolePins;
}

export interface ModelProgress {
  model: string;
  percent: number;
  detail: string;
}

interface LocalBrainState {
  /** The last news, for the owner. */
  status: string;
  /** The model that is being brought here. */
  setup: ModelProgress | null;
  /** What the owner has to do before a model can be installed, and what then tries once more. */
  obstacle: { text: string; tryAgain: () => void } | null;
  swap: ModelSwapRequest | null;
  isScanning: boolean;
  isChecking: boolean;
  /** What the owner's model server listed at the last scan. It may be another than Ollama. */
  serverModels: readonly string[];
  /** The engine for sparse models, once somebody has looked for it. */
  engine: LlamaCppInstallResult | null;
  engineSetup: EngineSetupProgress | null;
}

/** Outlives the settings panel: a download goes on while that is closed. */
export const localBrain = observable<LocalBrainState>({
  status: "",
  setup: null,
  obstacle: null,
  swap: null,
  isScanning: false,
  isChecking: false,
  serverModels: [],
  engine: null,
  engineSetup: null,
});

export function patchLocalBrain(change: Partial<LocalBrainState>): void {
  localBrain.update((state) => ({ ...state, ...change }));
}
