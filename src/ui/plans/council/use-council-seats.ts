import { localModelHost } from "#models/local/local-model-host.ts";
import { councilPrefs } from "#plans/council/targets/council-prefs.ts";
import { resolveCouncilTargets } from "#plans/council/targets/council-targets.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** Who reviews the next plan. Local models are found a while after the studio has started. */
export function useCouncilSeats() {
  const settings = useServiceState(currentSettings);
  const prefs = useServiceState(councilPrefs);
  useServiceState(localModelHost, ({ installedOllamaModels, activeOllamaModel, ollamaOnline }) => [
    installedOllamaModels, activeOllamaModel, ollamaOnline,
  ]);
  return { settings, ...resolveCouncilTargets({ settings, prefs }) };
}
