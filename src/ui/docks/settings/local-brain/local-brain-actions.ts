/*
 * Carries out what the owner asks of his local models: test, download, take into use, swap, delete
 * and pin. The host does the work on the models, while progress and news go into the shared
 * localBrain state. Downloads and swaps both run inside whileSettingUp, one at a time, and end in
 * setActiveLocalBrain, which first tells the host and then saves the settings. Whether a model is
 * installed is read from the host's profile, so that must be fresh wherever a decision hangs on
 * it.
 */
import type { ModelSetupProgress } from "#common/operations/local-model-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import type { RolePins } from "#models/local/host-profile.ts";
import { localModelHost, setLlmMode } from "#models/local/local-model-host.ts";
import { findInstalled } from "#models/local/model-selection.ts";
import type { ModelSetupResult } from "#models/local/model-setup.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { bringEngineFor, loadActiveModel } from "./engine-setup.ts";
import { localBrain, patchLocalBrain, type ModelProgress } from "./local-brain-state.ts";
import { answeringModel, endUnderWay, keepUnderWay } from "./setup-under-way.ts";

/**
 * Shared by the module: whileSettingUp puts a new one here for each run, as an aborted controller
 * stays aborted, and cancelModelSetup aborts the one that is here.
 */
let download = new AbortController();

/** Asks the model a short question, and measures the answer. */
export async function runLocalLiveCheck(): Promise<void> {
  if (localBrain.getState().isChecking) return;
  patchLocalBrain({ isChecking: true, status: "⏳ Running live inference check on local GPU..." });
  const { activeOllamaModel, recommendedOllamaModel } = localModelHost.getProfile();
  // In order of preference. The first installed one is tested; if none is, the first name that
  // isn't empty.
  const candidates = [loadSettings().providers.local.defaultModel, activeOllamaModel, recommendedOllamaModel, "gemma4:e4b-it-qat"];
  // The settings name a model before the owner has any.
  const wanted = candidates.find(isInstalled) ?? candidates.find(Boolean);
  const { ok, model, replyText, durationMs } = await localModelHost.testActiveLocalModel(wanted);
  patchLocalBrain({
    isChecking: false,
    status: ok ? `✅ Verified ${model} in ${durationMs}ms ($0.00): "${replyText}"` : `⚠️ ${replyText}`,
  });
}

/** Downloads the model, with Ollama if need be, and takes it into use. */
export async function runOneClickModelSetup(modelId: string, rolePins?: RolePins, isMadeActive = true): Promise<void> {
  const model = modelId.trim();
  // A second set-up would replace the controller and the progress of the first, which then
  // couldn't be cancelled any more.
  if (!model || localBrain.getState().setup) return;
  const tryAgain = () => void runOneClickModelSetup(model, rolePins, isMadeActive);
  // Has to be taken before the download starts, since it remembers what answers the chats at this
  // moment.
  const isStillWanted = followOwnersChoice();
  const beginning = { model, percent: 5, detail: `Starting 1-Click Automated Setup for ${model}...` };
  keepUnderWay(model, rolePins, isMadeActive);
  await whileSettingUp(beginning, tryAgain, async (onProgress, signal) => {
    const result = await localModelHost.autoSetupAndPullModel(model, onProgress, signal);
    // A failed or stopped download ends here, before the settings or the host's choice of model
    // are touched.
    if (!result.ok) return result;
    await bringEngineFor(model);
    // Asked after the download. If the chats went from "openai gpt-5.4" to "claude claude-sonnet"
    // meanwhile, this gives false, and the model becomes the local default without taking over the
    // chats.
    await setActiveLocalBrain(model, rolePins, isMadeActive && isStillWanted());
    return result;
  });
}

/** A download takes long: what the owner has chosen for his chats meanwhile, he has chosen last. */
function followOwnersChoice(): () => boolean {
  // Compares provider and model by name, so a switch away and back again counts as no change.
  const before = answeringModel();
  return () => answeringModel() === before;
}

export function cancelModelSetup(): void {
  download.abort();
}

/** The model thinks from now on: for the chats as well, when it is made active. */
export async function setActiveLocalBrain(modelId: string, rolePins?: RolePins, isMadeActive = true): Promise<Outcome> {
  if (!modelId.trim()) return { ok: false, error: "Choose a model first." };
  const profile = localModelHost.getProfile();
  // Gives the name as it is installed: "QWEN2.5-CODER:7B" is saved as "qwen2.5-coder:7b". A model
  // that isn't found keeps the name it was asked for by.
  const installed = findInstalled(profile.installedOllamaModels, modelId);
  const model = installed ?? modelId.trim();
  const { activeProvider, activeModel } = loadSettings();
  // What came for one kind of work doesn't push out a local model that answers the chats.
  const isBeside = !isMadeActive && activeProvider === "local";
  // With the chats on an installed local qwen2.5-coder:7b, a gemma4:e2b that comes for other work
  // leaves qwen2.5-coder:7b as the main model. If the chats' model is no longer installed, the new
  // one takes its place.
  const mainModel = (isBeside && findInstalled(profile.installedOllamaModels, activeModel)) || model;
  localModelHost.updateConfig({
    activeOllamaModel: mainModel,
    recommendedOllamaModel: mainModel,
    userOverrideModel: mainModel,
    splitBrainWorkerLocal: true,
    ...(rolePins && { rolePins: completePins(rolePins, profile.rolePins, model), autoRouteBySessionRole: true }),
  });
  // Returns before the settings are written, so the local default stays as well.
  if (isBeside) {
    void bringEngineFor(model);
    showToast(`✅ "${model}" is installed.`, { tone: "done" });
    return { ok: true };
  }
  if (isMadeActive) setLlmMode("local_llm");

  // The owner's address may be that of another model server, which doesn't have what Ollama downloaded.
  const isOnlyInOllama = installed !== undefined && !localBrain.getState().serverModels.includes(installed);
  // Without isMadeActive the chats are in the cloud here: the model becomes the local default, but
  // activeProvider and activeModel stay.
  const saved = await updateSettings((settings) => {
    const { local } = settings.providers;
    const baseUrl = isOnlyInOllama ? `${profile.ollamaEndpoint}/v1` : local.baseUrl;
    return {
      ...settings,
      providers: { ...settings.providers, local: { ...local, baseUrl, defaultModel: model, enabled: true } },
      ...(isMadeActive && { activeProvider: "local" as const, activeModel: model }),
    };
  });
  // Not awaited: the outcome returned tells whether the settings were saved, not whether the model
  // is loaded.
  void (isMadeActive ? loadActiveModel(model) : bringEngineFor(model));
  if (saved.ok) showToast(`✅ Active Local Brain set to "${model}".`, { tone: "done" });
  else showToast(saved.error, { tone: "failed" });
  return saved;
}

/** At once where the model is here, else after its download. */
export async function takeIntoUse(modelId: string, rolePins?: RolePins, isMadeActive = true): Promise<void> {
  // Both take the same arguments, so one call below serves either.
  const take = isInstalled(modelId) ? setActiveLocalBrain : runOneClickModelSetup;
  await take(modelId, rolePins, isMadeActive);
}

/** What a card's button does: takes the model into use, and asks about the one before where that is installed. */
export async function chooseLocalModel(modelId: string, tierLabel: string, rolePins?: RolePins): Promise<void> {
  const { activeOllamaModel, recommendedOllamaModel } = localModelHost.getProfile();
  const current = (activeOllamaModel || loadSettings().providers.local.defaultModel || recommendedOllamaModel).trim();
  if (current.toLowerCase() === modelId.toLowerCase()) return takeIntoUse(modelId, rolePins);
  // With nothing installed to keep or delete there is no question to ask, and the download starts
  // at once.
  if (!isInstalled(current)) return runOneClickModelSetup(modelId, rolePins);
  // Nothing is downloaded yet. The request waits here until swapModels or closeSwap takes it away.
  patchLocalBrain({ swap: { targetModelId: modelId, targetTierLabel: tierLabel, previousModelId: current, rolePins } });
}

export function closeSwap(): void {
  patchLocalBrain({ swap: null });
}

export async function swapModels(previousAction: "keep_on_disk" | "delete_from_disk"): Promise<void> {
  const { swap, setup } = localBrain.getState();
  // During another set-up the request stays open and can be answered later.
  if (!swap || setup) return;
  const { targetModelId, previousModelId, rolePins } = swap;
  // The download may take long, and shows its progress on the panel.
  closeSwap();
  const fate = previousAction === "keep_on_disk"
    ? `(keeping ${previousModelId} on SSD)`
    : `and removing ${previousModelId} from SSD`;
  // A retry is a plain set-up, because the swap request is already cleared by then.
  const tryAgain = () => void runOneClickModelSetup(targetModelId, rolePins);
  const isStillWanted = followOwnersChoice();
  keepUnderWay(targetModelId, rolePins, true);
  const beginning = { model: targetModelId, percent: 0, detail: `Swapping ${previousModelId} → ${targetModelId} ${fate}...` };
  await whileSettingUp(beginning, tryAgain, async (onProgress, signal) => {
    const result = await localModelHost.migrateToModel({ targetModelId, previousModelId, previousAction, onProgress, signal });
    // Comes before the result is looked at, as it goes by the host's list: a previous model that
    // is still there stays listed.
    forgetIfGone(previousModelId);
    if (result.ok) await setActiveLocalBrain(targetModelId, rolePins, isStillWanted());
    return result;
  });
}

export async function switchModelServer(isOn: boolean): Promise<void> {
  const { message } = await localModelHost.setDaemonConsoleMode(isOn ? "silent_background" : "stop_daemon");
  patchLocalBrain({ status: message });
}

export async function deleteLocalModel(model: string): Promise<void> {
  await localModelHost.deleteModel(model);
  // Asks anew what is installed, for both forgetIfGone and the message go by that list.
  const { ollamaOnline, installedOllamaModels } = await localModelHost.probeOllamaAndHardware();
  forgetIfGone(model);
  // The server must be online as well: a list without the model proves nothing when nobody
  // answered.
  if (ollamaOnline && !installedOllamaModels.includes(model)) showToast(`🗑️ Removed "${model}" from SSD.`);
  else showToast(`⚠️ Could not remove "${model}". Ensure Ollama is running.`, { tone: "failed" });
}

/** What the server has told of its models is as old as the last scan. */
function forgetIfGone(model: string): void {
  if (localModelHost.getProfile().installedOllamaModels.includes(model)) return;
  patchLocalBrain({ serverModels: localBrain.getState().serverModels.filter((other) => other !== model), status: "" });
}

export function pinModelToRole(role: keyof RolePins, label: string, model: string): void {
  localModelHost.updateConfig({ rolePins: { [role]: model } });
  showToast(`Set ${label} → ${model}`);
}

type SetupWork = (
  onProgress: (progress: Pick<ModelSetupProgress, "percent" | "detail">) => void, signal: AbortSignal,
) => Promise<ModelSetupResult>;

async function whileSettingUp(beginning: ModelProgress, tryAgain: () => void, work: SetupWork): Promise<void> {
  download = new AbortController();
  patchLocalBrain({ setup: beginning, obstacle: null, status: "" });
  // Kept apart from the shared variable, so that this run goes by its own signal.
  const { signal } = download;
  try {
    const { ok, message, obstacle } = await work(({ percent, detail }) => {
      // A download comes in several parts, each of which begins anew.
      const reached = localBrain.getState().setup?.percent ?? 0;
      // Keeps the bar from falling: after 57, a new part that reports 3 still shows 57, while its
      // detail text is shown.
      patchLocalBrain({ setup: { model: beginning.model, percent: Math.max(reached, percent), detail } });
    }, signal);
    // The panel may be closed by now.
    if (!ok && !signal.aborted) showToast(obstacle || message, { tone: "failed" });
    // Stays on the panel after a stop too, where no toast appears.
    patchLocalBrain({ status: message, obstacle: obstacle === undefined ? null : { text: obstacle, tryAgain } });
  } finally {
    // Runs also when the work throws, or the leftover setup would block the next one. While the
    // page closes, endUnderWay keeps the record for the next start.
    endUnderWay();
    patchLocalBrain({ setup: null });
  }
}

export function isInstalled(model: string): boolean {
  return findInstalled(localModelHost.getProfile().installedOllamaModels, model) !== undefined;
}

function completePins(given: RolePins, current: RolePins, model: string): RolePins {
  // An empty pin counts as missing. A role takes the given model, else its present one, else the
  // new model, so that no role is left without.
  const pin = (role: keyof RolePins) => given[role] || current[role] || model;
  return {
    dailyResidentModel: pin("dailyResidentModel"),
    visionVideoModel: pin("visionVideoModel"),
    codingRepoModel: pin("codingRepoModel"),
    sparseMoeSeederModel: pin("sparseMoeSeederModel"),
  };
}
