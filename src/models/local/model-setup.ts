/*
 * Puts a chosen model into use on the owner's Ollama server and tells the listener how far it has
 * come. A switch first unloads the former model, and deletes it if asked, then activates the
 * wanted one if the server lists it; otherwise it hands over to the setup path. That path probes
 * the server, lets the shell start one on this machine where none answers, pulls the weights and
 * activates the model once a new probe lists it. The host's profile is the shared state: a probe
 * has to be awaited before its online flag is read. A refused call ends in a result with a message
 * for the owner.
 */
import { followModelPull } from "#common/local-models/model-pull.ts";
import type { ModelSetupProgress } from "#common/operations/local-model-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { readJsonLines } from "#platform/http/line-reader.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { LocalHostProfile } from "./host-profile.ts";
import { longestGpuWorkMs, withGpuSlot } from "./gpu-slots.ts";
import { modelInEngine, unloadEngine } from "./llama-cpp-engine.ts";
import type { LocalHost } from "./local-model-host.ts";
import { shellOutcome } from "./model-operations.ts";
import { findExactly, findInstalled } from "./model-selection.ts";
import { callOllama, isOnThisMachine, refusalOf } from "./ollama-server.ts";

export interface ModelSetupResult {
  ok: boolean;
  modelId: string;
  /** For the owner. */
  message: string;
  /** What the owner has to do first, where no server could be started. */
  obstacle?: string;
  profile: LocalHostProfile;
}

export interface ModelSwitchRequest {
  targetModelId: string;
  /** "" when there is none. */
  previousModelId: string;
  /**
   * The deletion comes before the look for the target, so the previous model is gone even if the
   * new one then fails to install.
   */
  previousAction: "keep_on_disk" | "delete_from_disk";
  onProgress?: ProgressListener;
  /** Ends the download of the new model. */
  signal?: AbortSignal;
}

type ProgressListener = (progress: ModelSetupProgress) => void;

/** A server that is slow is at work: what isn't there refuses at once. */
const localServerPatienceMs = 10_000;

/** Brings a model onto the owner's local model server and into use. */
export function makeModelSetup(host: LocalHost) {
  const probe = () => host.probeOllamaAndHardware(undefined, localServerPatienceMs);
  /** As the owner knows the server, which may be another computer's. */
  const place = () => host.getProfile().ollamaEndpoint.replace(/^https?:\/\//, "");

  async function migrateToModel(request: ModelSwitchRequest): Promise<ModelSetupResult> {
    const { previousAction, onProgress = () => {} } = request;
    const target = request.targetModelId.trim();
    const previous = request.previousModelId.trim();
    const report = reporter(target, onProgress);
    let isDeleted = false;

    // Case is ignored here, so a switch from "Qwen3:8b" to "qwen3:8b" doesn't unload or delete the
    // very model that is wanted.
    if (previous && previous.toLowerCase() !== target.toLowerCase()) {
      const { ollamaEndpoint } = host.getProfile();
      report("unloading_previous", 10, `Unloading ${previous} from GPU VRAM / RAM...`);
      // With a keep_alive of 0 and no prompt, Ollama drops the model from memory. The answer isn't
      // read and callOllama never rejects, so a refusal here doesn't stop the switch.
      await callOllama(ollamaEndpoint, "/api/generate", { body: { model: previous, keep_alive: 0 } });
      if (previousAction === "delete_from_disk") {
        report("deleting_previous", 20, `Removing ${previous} weights from SSD to free disk space...`);
        // Stays false when the server refuses the deletion, and the closing messages then say that
        // the model was kept.
        isDeleted = await deleteModel(previous);
      }
    }

    // The list outlasts the server, so it alone doesn't tell that the model is there.
    const { ollamaOnline, installedOllamaModels } = await probe();
    // The loose search is enough for a switch: a target of "qwen3" takes an installed "qwen3:8b"
    // and spares the download.
    const installed = ollamaOnline && findInstalled(installedOllamaModels, target);
    if (!installed) return autoSetupAndPullModel(target, request.onProgress, request.signal);
    // Takes the listed name, not the target, which may lack the tag.
    activate(installed);
    host.change({ setupProgressPct: 100 });
    const disk = isDeleted
      ? `${previous} removed from disk`
      : `${previous || "other models"} kept saved on disk for 1-click swapping`;
    report("completed", 100, `✅ Instant Swap complete! Active Local Brain is now ${target} (${disk}).`);
    await host.pollThermalTelemetry();
    const note = isDeleted
      ? `Freed disk space from ${previous}`
      : `Kept ${previous || "larger models"} saved on SSD for 1-click swapping; 0 MB RAM used while inactive`;
    return result(true, target, `✅ Switched active Local Brain to ${target}! (${note})`);
  }

  /** The engine keeps the file of its model open, and may be writing a reply with it: that comes first. */
  async function deleteModel(name: string): Promise<boolean> {
    const remove = async () =>
      (await callOllama(host.getProfile().ollamaEndpoint, "/api/delete", { method: "DELETE", body: { name } })).ok;
    const inEngine = await modelInEngine();
    // Only the engine's own model needs the unloading. A name without a tag means the latest:
    // "qwen3" matches "qwen3:latest" in the engine, but not "qwen3:8b".
    if (!inEngine || !findExactly([inEngine], name)) return remove();
    const slot = { callerLabel: "model_deletion", leaseMaxHoldMs: longestGpuWorkMs };
    // Waiting for the slot lets a running reply end before the engine goes. If no slot is granted
    // or the unloading fails, the deletion is tried all the same.
    return withGpuSlot(slot, () => unloadEngine().then(remove)).catch(remove);
  }

  async function autoSetupAndPullModel(
    modelId?: string, onProgress: ProgressListener = () => {}, signal = new AbortController().signal,
  ): Promise<ModelSetupResult> {
    const { recommendedOllamaModel: recommended } = host.getProfile();
    // The caller's choice goes first, then the recommendation, then a fixed model. The word "none"
    // counts as no recommendation, so without a modelId it leads to "qwen2.5-coder:7b".
    const model = (modelId || (recommended === "none" ? "" : recommended) || "qwen2.5-coder:7b").trim();
    const endShellProgress = getShellBridge()?.onOllamaSetupProgress?.(onProgress);
    // Nobody awaits this call, so its failure is caught here, or it would become an unhandled
    // rejection.
    const cancelInShell = () => void getShellBridge()?.ollamaCancelSetup?.().catch(() => {});
    // The shell's setup is given only a model name, not the signal, so a stop has to reach it as a
    // call of its own.
    signal.addEventListener("abort", cancelInShell);
    try {
      const setup = await setUp(model, onProgress, signal);
      // Success outranks a stop: a model that was activated before the abort took effect is
      // reported as installed.
      if (setup.ok || !signal.aborted) return setup;
      return result(false, model, `Stopped the download of ${model}. What has come is kept: start it again to go on.`);
    } finally {
      // The caller's signal may outlive this call. A listener left on it would cancel a later
      // setup in the shell.
      signal.removeEventListener("abort", cancelInShell);
      endShellProgress?.();
    }
  }

  async function setUp(model: string, onProgress: ProgressListener, signal: AbortSignal): Promise<ModelSetupResult> {
    const report = reporter(model, onProgress);
    report("checking", 8, `Checking local Ollama daemon on ${place()}...`);
    await probe();
    let hint = "";
    // The shell can start a server only on its own computer, so for another machine's address this
    // step is left out.
    if (!host.getProfile().ollamaOnline && isOnThisMachine(host.getProfile().ollamaEndpoint)) {
      const setup = await shellOutcome(getShellBridge()?.ollamaAutoSetup?.({ modelId: model }));
      // The shell's word alone isn't enough: the model must also be in the server's list. If it
      // isn't, the code goes on to the ordinary pull.
      if (setup.ok && (await activateListed(model))) {
        return result(true, model, `✅ Installed & activated ${model} on ${place()} (95% Cloud Offload Active).`);
      }
      // Kept for the end, where it explains why no server could be reached.
      if (!setup.ok) hint = setup.error;
      const setMode = getShellBridge()?.ollamaSetDaemonMode;
      if (setMode && !signal.aborted) {
        report("installing_runtime", 16, "Starting local Ollama daemon on port 11434...");
        await shellOutcome(setMode("silent_background"));
        await probe();
      }
    }

    report("pulling_model", 15, `Connected to Ollama on ${place()}! Pulling ${model} weights...`);
    const pull = await pullModel(model, onProgress, signal);
    // The list decides, not the outcome of the pull. A model that was there before is activated
    // even when its update failed, and the message then gives the reason. After a stop nothing is
    // activated.
    if (!signal.aborted && (await activateListed(model))) {
      if (!pull.ok) return result(true, model, `✅ ${model} is active. It could not be updated: ${pull.error}`);
      report("completed", 100, `✅ ${model} installed & active on ${place()}! (95% Cloud Offload Ready)`);
      return result(true, model, `✅ Installed & activated ${model} on ${place()}! (95% Cloud Offload Ready)`);
    }
    // Tells a server that answers but lacks the model from one that can't be reached, by what the
    // last probe left in the profile.
    if (host.getProfile().ollamaOnline) {
      const reason = pull.ok ? "the server doesn't list it" : pull.error;
      return result(false, model, `⚠️ ${model} was not installed: ${reason}`);
    }
    const unreachable = `⚠️ Could not reach local Ollama daemon on ${place()}. Click Rescan Hardware or Retry.`;
    return { ...result(false, model, `${unreachable} ${hint}`.trim()), obstacle: hint };
  }

  async function pullModel(model: string, onProgress: ProgressListener, signal: AbortSignal): Promise<Outcome> {
    const body = { name: model, stream: true };
    const answer = await callOllama(host.getProfile().ollamaEndpoint, "/api/pull", { body, signal });
    // An accepted call only opens the stream. Whether the pull succeeded is known once
    // followModelPull has read its lines to the end.
    if (answer.ok && answer.response.body) return followModelPull(model, readJsonLines(answer.response.body), onProgress);
    if (answer.ok) return { ok: false, error: "The server's answer is empty." };
    return { ok: false, error: await refusalOf(answer) };
  }

  /** False when the server doesn't have the model. */
  async function activateListed(model: string): Promise<boolean> {
    const { ollamaOnline, installedOllamaModels } = await probe();
    // The exact search keeps a neighbour from passing for the model just pulled: with only
    // "qwen3:8b" listed, "qwen3" counts as absent.
    const installed = ollamaOnline && findExactly(installedOllamaModels, model);
    if (installed) activate(installed);
    return Boolean(installed);
  }

  /** Takes the name in the server's list: under any other, the next probe would put another model in its place. */
  function activate(model: string): void {
    // The recommendation is set along with the active name, so a later setup without a modelId
    // falls back to this model while the profile still holds it.
    host.updateConfig({
      activeOllamaModel: model, recommendedOllamaModel: model, userOverrideModel: model, splitBrainWorkerLocal: true,
    });
  }

  function result(ok: boolean, modelId: string, message: string): ModelSetupResult {
    // Reads the profile at this moment, so a result that should show the new model has to be built
    // after activate.
    return { ok, modelId, message, profile: host.getProfile() };
  }

  return { migrateToModel, deleteModel, autoSetupAndPullModel };
}

function reporter(modelId: string, onProgress: ProgressListener) {
  return (step: ModelSetupProgress["step"], percent: number, detail: string) => onProgress({ modelId, step, percent, detail });
}
