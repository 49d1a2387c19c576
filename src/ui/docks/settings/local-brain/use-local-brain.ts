import { localModelHost } from "#models/local/local-model-host.ts";
import { findInstalled } from "#models/local/model-selection.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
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
    gpuName: host.hasMeasuredGpu ? host.thermal.gpuName : "",
    installedOllamaModels: host.installedOllamaModels,
    installedModelBytes: host.installedModelBytes,
    activeOllamaModel: host.activeOllamaModel,
    recommendedOllamaModel: host.recommendedOllamaModel,
    rolePins: host.rolePins,
  }));
  const settings = useServiceState(currentSettings, ({ activeProvider, activeModel, providers }) => ({
    localModel: providers.local.defaultModel,
    /** What answers the chats, if that is a local model. */
    chatModel: activeProvider === "local" ? activeModel : "",
  }));
  return {
    ...state,
    ...settings,
    profile,
    isInstalled: (model: string) => findInstalled(profile.installedOllamaModels, model) !== undefined,
  };
}

export type LocalBrainView = ReturnType<typeof useLocalBrain>;

export function isSameModel(a: string, b: string): boolean {
  return a.trim().toLowerCase() === b.trim().toLowerCase();
}
