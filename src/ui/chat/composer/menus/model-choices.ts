import { isPairedPhone, loadHomeBasePairing } from "#models/home-base/home-base-pairing.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import type { ProviderId } from "#settings/app-settings.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { answerWith, ownKeyProviders } from "../../../docks/settings/providers/provider-changes.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";

export interface ModelChoice {
  provider: ProviderId;
  model: string;
  label: string;
  isActive: boolean;
}

/** The models that could answer now: in the cloud, and on this computer. */
export function useModelChoices(): { cloud: ModelChoice[]; local: ModelChoice[] } {
  const { activeProvider, activeModel, providers } = useServiceState(currentSettings);
  const installedModels = useServiceState(localModelHost, (host) => (host.ollamaOnline ? host.installedOllamaModels : []));
  // A phone thinks with its computer's model, whichever that is.
  const home = isPairedPhone() ? loadHomeBasePairing()?.studio : undefined;
  const withKey = ownKeyProviders.filter(({ id }) => providers[id].apiKey.trim());
  const cloud = [...(isCloudGatewayConnected() ? [ProviderCatalog.gemini] : []), ...withKey];
  // The server may have lost the model that was chosen, or be another program than Ollama.
  const isUnlisted = activeProvider === "local" && !installedModels.includes(activeModel);
  return {
    cloud: cloud.flatMap(({ id, name, models = [], knownModels = [] }) => {
      const chosen = id === activeProvider ? activeModel : providers[id].defaultModel;
      return [...new Set([chosen, ...models, ...knownModels])].map((model) => {
        return { provider: id, model, label: `${name} · ${model}`, isActive: id === activeProvider && model === activeModel };
      });
    }),
    local: [...new Set([...(home ? [home.name] : []), ...(isUnlisted ? [activeModel] : []), ...installedModels])].map((model) => {
      return { provider: "local", model, label: model, isActive: activeProvider === "local" && model === activeModel };
    }),
  };
}

/** From now on it answers the chats. */
export async function takeModel({ provider, model }: ModelChoice): Promise<void> {
  const saved = await answerWith(provider, model);
  if (!saved.ok) showToast(saved.error, { tone: "failed" });
}
