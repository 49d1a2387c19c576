import type { LlamaCppInstallResult } from "#common/operations/local-model-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { installLlamaCppEngine } from "#models/local/llama-cpp-engine.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { localBrain, patchLocalBrain } from "./local-brain-state.ts";

/** Installs the engine for sparse mixture-of-experts models, or finds the one that is here. */
export async function setUpLlamaCppEngine(forceGithubDownload = false): Promise<void> {
  if (localBrain.getState().engineProgress) return;
  const detail = forceGithubDownload
    ? "Connecting to official ggml-org/llama.cpp GitHub Releases..."
    : "Preparing 1-Click llama.cpp CUDA Sparse-MoE Engine setup...";
  patchLocalBrain({ engineProgress: { percent: 5, detail } });
  try {
    const engine = await installLlamaCppEngine({ forceGithubDownload }, (engineProgress) => patchLocalBrain({ engineProgress }));
    patchLocalBrain({ engine });
    if (engine.ok && engine.installed) {
      const device = engineDeviceOf(engine);
      showToast(
        `✅ llama.cpp Sparse-MoE Engine ready (${device}) — reuses your existing Ollama GGUF models with 0 GB extra storage!`,
        { tone: "done" },
      );
      patchLocalBrain({ status: `✅ llama.cpp --cpu-moe installed at ${engine.binaryPath} (${device})` });
    } else {
      const reason = engine.error || "The desktop shell is required.";
      patchLocalBrain({ status: `⚠️ llama.cpp setup failed: ${reason}` });
    }
  } catch (error) {
    patchLocalBrain({ status: `⚠️ llama.cpp setup error: ${reasonOf(error)}` });
  } finally {
    patchLocalBrain({ engineProgress: null });
  }
}

/** For a model that needs the engine. Its failure changes nothing: Ollama runs the model as well, only slower. */
export async function installEngineQuietly(): Promise<void> {
  const engine = await installLlamaCppEngine({ forceGithubDownload: false });
  if (engine.installed) patchLocalBrain({ engine });
}

export function engineDeviceOf({ devices, hasCuda, hasVulkan }: LlamaCppInstallResult): string {
  return devices[0] || (hasCuda ? "CUDA GPU" : hasVulkan ? "Vulkan GPU" : "CPU/mmap");
}
