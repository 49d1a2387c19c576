import type { LocalHostProfile } from "#models/local/host-profile.ts";
import { tierOfMeasuredHost } from "#models/local/host-tiers.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { fastMemoryGb, findInstalled } from "#models/local/model-selection.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { adviseLocalModelForHardware } from "./hardware-advice.ts";
import { localBrain } from "./local-brain-state.ts";

/** All that the screens of the local brain show, whichever of them is open. */
export function useLocalBrain() {
  const state = useServiceState(localBrain);
  const profile = useServiceState(localModelHost, (host) => ({
    tierId: host.tierId,
    tierNumber: host.tierNumber,
    ramGb: host.ramGb,
    // Without a measured one the host goes by what such machines usually have.
    estimatedVramGb: host.hasMeasuredGpu ? host.estimatedVramGb : 0,
    fastMemoryGb: fastMemoryGb(host),
    gpuName: host.hasMeasuredGpu ? host.thermal.gpuName : "",
    installedOllamaModels: host.installedOllamaModels,
    installedModelBytes: host.installedModelBytes,
    activeOllamaModel: host.activeOllamaModel,
    recommendedOllamaModel: host.recommendedOllamaModel,
    bestMatch: bestMatchFor(host),
    ollamaOnline: host.ollamaOnline,
    ollamaEndpoint: host.ollamaEndpoint,
    rolePins: host.rolePins,
  }));
  const settings = useServiceState(currentSettings, ({ activeProvider, activeModel, providers }) => ({
    localModel: providers.local.defaultModel,
    /** What answers the chats, if that is a local model. */
    chatModel: activeProvider === "local" ? activeModel : "",
  }));
  const isInstalled = (model: string) => findInstalled(profile.installedOllamaModels, model) !== undefined;
  const { chatModel } = settings;
  const isInUse = chatModel !== "" && (isInstalled(chatModel) || state.serverModels.includes(chatModel));
  // The owner's own choice, unless he has deleted it since.
  const own = isInUse ? chatModel : profile.recommendedOllamaModel;
  const mainModel = isInUse || isInstalled(own) || profile.bestMatch === "none" ? own : profile.bestMatch;
  const advice = adviseLocalModelForHardware(profile);
  const isCloudBetter = !chatModel && (profile.tierNumber < 2 || advice.recommendedMode === "byok_cloud");
  return {
    ...state,
    ...settings,
    profile,
    advice,
    isCloudBetter,
    isInstalled,
    isInUse,
    /** What the page's first card is about. */
    mainModel,
    /** That card offers its download, so the lists below needn't. */
    isOfferedAbove: (model: string) => isSameModel(model, mainModel) && !isInUse && !isCloudBetter && !isInstalled(model),
  };
}

export type LocalBrainView = ReturnType<typeof useLocalBrain>;

/** What suits the machine, whatever the owner has chosen. */
function bestMatchFor({ userOverrideModel, recommendedOllamaModel, ramGb, cpuThreads }: LocalHostProfile): string {
  if (!userOverrideModel) return recommendedOllamaModel;
  return tierOfMeasuredHost(ramGb, cpuThreads)?.recommendedOllamaModel ?? "none";
}

export function isSameModel(a: string, b: string): boolean {
  return a.trim().toLowerCase() === b.trim().toLowerCase();
}
