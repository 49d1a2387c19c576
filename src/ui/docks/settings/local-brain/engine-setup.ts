/*
 * Finds, installs and loads the llama.cpp engine, and reports each step through the shared local
 * brain state. Both ways to an install, the owner's button and the preparation of a sparse model,
 * meet in install, which keeps the progress up to date and stores the engine found. Loading
 * follows a strict order: get the engine, wait for the running turn, read the settings again, then
 * take a GPU slot. Failures end as a status text or are passed over, since Ollama can run the
 * model instead.
 */
import type { LlamaCppInstallResult } from "#common/operations/local-model-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { longestGpuWorkMs, withGpuSlot } from "#models/local/gpu-slots.ts";
import { installLlamaCppEngine, isForEngine, loadIntoEngine, unloadEngine } from "#models/local/llama-cpp-engine.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { localBrain, patchLocalBrain } from "./local-brain-state.ts";

/** Installs the engine for sparse models, and tells how it went. */
export async function setUpLlamaCppEngine(forceGithubDownload = false): Promise<void> {
  // The progress entry doubles as a lock. Since install sets it before its first await, a second
  // click finds it and returns.
  if (localBrain.getState().engineSetup) return;
  try {
    const { ok, installed, devices, hasCuda, hasVulkan, binaryPath, error } = await install(forceGithubDownload);
    if (ok && installed) {
      // Takes the first device reported, else the best guess from the flags: an empty list with
      // only hasVulkan set gives "Vulkan GPU", and with neither flag "CPU/mmap".
      const device = devices[0] ?? (hasCuda ? "CUDA GPU" : hasVulkan ? "Vulkan GPU" : "CPU/mmap");
      showToast(
        `✅ llama.cpp Sparse-MoE Engine ready (${device}) — reuses your existing Ollama GGUF models with 0 GB extra storage!`,
        { tone: "done" },
      );
      patchLocalBrain({ status: `✅ llama.cpp --cpu-moe installed at ${binaryPath} (${device})` });
    } else {
      patchLocalBrain({ status: `⚠️ llama.cpp setup failed: ${error ?? "The desktop runtime is required."}` });
    }
  } catch (error) {
    patchLocalBrain({ status: `⚠️ llama.cpp setup error: ${reasonOf(error)}` });
  }
}

/** Finds out whether the engine is there, and downloads nothing. */
export async function lookForEngine(): Promise<void> {
  // Without a bridge or this method the whole chain gives undefined, and a rejected call gives
  // null. Either way the engine already in the state is kept.
  const engine = await getShellBridge()?.llamaCppFindEngine?.().catch(() => null);
  // Checked after the wait, because a setup may have begun in the meantime; its own result is
  // newer than this one.
  if (engine && !localBrain.getState().engineSetup) patchLocalBrain({ engine });
}

/** For a sparse model. Without the engine Ollama runs it, so a failure is no obstacle. */
export async function bringEngineFor(model: string): Promise<void> {
  if (!isForEngine({ model, ollamaAddress: localModelHost.getProfile().ollamaEndpoint })) return;
  // An engine that hasn't been looked up yet counts as missing, so install runs then too.
  if (!localBrain.getState().engine?.installed) await install(false).catch(() => {});
}

/** Loads the model that answers from now on, so that the first reply needn't wait for it. Any other leaves the engine. */
export async function loadActiveModel(model: string): Promise<void> {
  const { ollamaEndpoint: ollamaAddress } = localModelHost.getProfile();
  await bringEngineFor(model);
  // The wait comes before the settings are read, because the owner can pick another model while an
  // install or a turn goes on. If so, the check below drops this load, and no GPU slot is taken
  // for it.
  await runningTurnEnds();
  const { activeProvider, activeModel } = loadSettings();
  if (activeProvider !== "local" || activeModel !== model) return;

  const slot = { priority: "P2", callerLabel: "engine_start", leaseMaxHoldMs: longestGpuWorkMs } as const;
  // A model that isn't for the engine makes it unload, also within a slot, and the function ends
  // here. A failed unload is ignored.
  if (!isForEngine({ model, ollamaAddress })) return withGpuSlot(slot, unloadEngine).catch(() => {});
  const contextTokens = localModelHost.resolveOptimalLocalNumCtx(model);
  // A failure becomes null and is told to the owner only if the engine is installed; without one,
  // Ollama is the expected way.
  const loaded = await withGpuSlot(slot, () => loadIntoEngine({ model, ollamaAddress, contextTokens })).catch(() => null);
  if (!loaded && localBrain.getState().engine?.installed) {
    patchLocalBrain({ status: `⚠️ Ollama runs ${model} for now: the engine did not load it.` });
  }
  localModelHost.scheduleIdleOllamaVramUnload();
}

/** It keeps the model that it began with. */
function runningTurnEnds(): Promise<void> {
  return new Promise((resolve) => {
    // The check and the subscription happen in one synchronous run, so a turn can't end unnoticed
    // between them. A change from one busy session to another goes on waiting; only an update with
    // none resolves.
    if (!chatStore.getState().busySessionId) return resolve();
    const end = chatStore.subscribe(({ busySessionId }) => {
      if (busySessionId) return;
      end();
      resolve();
    });
  });
}

async function install(forceGithubDownload: boolean): Promise<LlamaCppInstallResult> {
  // May be undefined where the shell reports no progress. The bar then stays at the starting 5
  // percent until the end.
  const endProgress = getShellBridge()?.onLlamaCppSetupProgress?.((engineSetup) => patchLocalBrain({ engineSetup }));
  patchLocalBrain({
    engineSetup: {
      percent: 5,
      detail: forceGithubDownload
        ? "Connecting to official ggml-org/llama.cpp GitHub Releases..."
        : "Preparing 1-Click llama.cpp CUDA Sparse-MoE Engine setup...",
    },
  });
  // A rejection passes on to the caller after the cleanup: setUpLlamaCppEngine shows it,
  // bringEngineFor ignores it.
  try {
    const engine = await installLlamaCppEngine({ forceGithubDownload });
    patchLocalBrain({ engine });
    return engine;
  } finally {
    endProgress?.();
    // Must run after a failure too. A leftover entry would keep the progress bar on screen and
    // make setUpLlamaCppEngine refuse every later try. Progress reports are ended first, so that
    // none can set the entry again.
    patchLocalBrain({ engineSetup: null });
  }
}
