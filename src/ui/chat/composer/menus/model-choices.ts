import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { ownKeyProviders } from "../../../docks/settings/providers/provider-changes.ts";

export interface ModelChoice {
  provider: ProviderId;
  model: string;
  label: string;
  isActive: boolean;
}

/** The models that could answer now: in the cloud, and on this computer. */
export function modelChoices(
  { activeProvider, activeModel, providers }: AppSettings, installedModels: readonly string[],
): { cloud: ModelChoice[]; local: ModelChoice[] } {
  const withKey = ownKeyProviders.filter(({ id }) => providers[id].apiKey.trim());
  const cloud = [...(isCloudGatewayConnected() ? [ProviderCatalog.gemini] : []), ...withKey];
  // The server may have lost the model that was chosen, or be another program than Ollama.
  const isUnlisted = activeProvider === "local" && !installedModels.includes(activeModel);
  return {
    cloud: cloud.map(({ id, name }) => {
      const isActive = id === activeProvider;
      const model = isActive ? activeModel : providers[id].defaultModel;
      return { provider: id, model, label: `${name} · ${model}`, isActive };
    }),
    local: [...(isUnlisted ? [activeModel] : []), ...installedModels].map((model) => {
      return { provider: "local", model, label: model, isActive: activeProvider === "local" && model === activeModel };
    }),
  };
}
