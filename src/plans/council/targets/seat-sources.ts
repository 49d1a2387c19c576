import { isSparseMoeModel } from "#models/local/local-model-catalogue.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { openWebAiTab } from "#platform/ports.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { webAiProviders } from "#settings/web-ai-providers.ts";
import { plansState } from "../../store/plan-store.ts";
import type { CouncilTarget, ReviewStudioPrefs } from "../council-types.ts";

/** What a model that is loaded for one review gets, as nobody else is using it. */
const onDemandContextTokens = 16_384;
const lanContextTokens = 16_384;

interface CloudSeat {
  id: string;
  label: string;
  provider: ProviderId;
  /** The provider's usual model when missing. */
  modelId?: string;
  contextWindowTokens: number;
}

const cloudSeats: readonly CloudSeat[] = [
  { id: "byok:gemini-4-argon", label: "Gemini 4 Argon", provider: "gemini_byok", modelId: "gemini-4-argon", contextWindowTokens: 1_000_000 },
  { id: "byok:gemini-3.8-flash", label: "Gemini 3.8 Flash", provider: "gemini_byok", modelId: "gemini-3.8-flash", contextWindowTokens: 1_000_000 },
  { id: "byok:claude", label: "Claude", provider: "claude", contextWindowTokens: 200_000 },
  { id: "byok:openai", label: "OpenAI", provider: "openai", contextWindowTokens: 128_000 },
  { id: "byok:openrouter", label: "OpenRouter", provider: "openrouter", contextWindowTokens: 128_000 },
  { id: "byok:groq", label: "Groq", provider: "groq", contextWindowTokens: 128_000 },
  { id: "byok:deepseek", label: "DeepSeek", provider: "deepseek", contextWindowTokens: 64_000 },
];

/** A seat in each AI chat on the web. The studio can't know in which of them the owner has an account. */
export const webAiTargets: readonly CouncilTarget[] = Object.entries(webAiProviders).map(([provider, { name }]) => ({
  id: `web_ai:${provider}`, label: `${name} (web chat)`, backend: "web_ai", modelId: `${provider}-web`, contextWindowTokens: 32_000,
}));

/** Those that the owner has chosen, or has open in a tab. */
export function webAiTargetsInUse({ selectedTargetIds }: ReviewStudioPrefs): CouncilTarget[] {
  const { activeCompanyEntityId } = plansState.getState();
  return webAiTargets.filter(({ id }) => {
    if (selectedTargetIds.includes(id)) return true;
    const provider = webAiProviderOf(id);
    const tab = openWebAiTab.call(provider, activeCompanyEntityId);
    return tab.open && tab.provider === provider;
  });
}

export function webAiProviderOf(targetId: string): string {
  return targetId.replace(/^web_ai:/, "");
}

/** With the owner's own keys. */
export function cloudTargets({ providers }: AppSettings): CouncilTarget[] {
  return cloudSeats.flatMap(({ provider, modelId, ...seat }) => {
    const { apiKey, defaultModel, enabled } = providers[provider];
    if (!apiKey.trim() || enabled === false) return [];
    return { ...seat, backend: provider, modelId: modelId ?? (defaultModel || ProviderCatalog[provider].defaultModel) };
  });
}

export function serverTargets({ lanOllamaUrl, lanOllamaModel, selfHostedUrl, selfHostedModel }: ReviewStudioPrefs): CouncilTarget[] {
  const lan: CouncilTarget = {
    id: "lan_ollama:custom", label: "Ollama in your network", backend: "lan_ollama", modelId: lanOllamaModel.trim(),
    contextWindowTokens: lanContextTokens,
  };
  const own: CouncilTarget = {
    id: "self_hosted:custom", label: "Your own server", backend: "self_hosted_openai", modelId: selfHostedModel.trim(),
    contextWindowTokens: 32_000,
  };
  return [...(lanOllamaUrl.trim() && lan.modelId ? [lan] : []), ...(selfHostedUrl.trim() && own.modelId ? [own] : [])];
}

/** One for each installed model that can write. */
export function localTargets({ selectedTargetIds }: ReviewStudioPrefs): CouncilTarget[] {
  const { installedOllamaModels, activeOllamaModel, ollamaOnline } = localModelHost.getProfile();
  const targets = installedOllamaModels.filter((model) => !/embed|minilm|\bbge\b|rerank/i.test(model)).map((modelId): CouncilTarget => {
    const isOnDemand = isSparseMoeModel(modelId) && modelId !== activeOllamaModel;
    // With another size than the chat's the server would load the model anew, and once more for the next message.
    const contextWindowTokens = isOnDemand ? onDemandContextTokens : localModelHost.resolveOptimalLocalNumCtx(modelId);
    return { id: `local:${modelId}`, label: modelId, backend: "local_ollama", modelId, contextWindowTokens, unloadAfterReview: isOnDemand };
  });
  // A busy server passes for one that is off: what the owner has chosen must not make way for a model in the cloud.
  return targets.filter(({ id }) => ollamaOnline || selectedTargetIds.includes(id));
}
