import type { Outcome } from "#common/operations/operation-types.ts";
import type { LlmMode } from "#models/local/host-profile.ts";
import { setLlmMode } from "#models/local/local-model-host.ts";
import type { AppSettings, ProviderId, ProviderSettings } from "#settings/app-settings.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { needsProviderKey } from "../../../chat/start/needs-provider-key.ts";
import { loadActiveModel } from "../local-brain/engine-setup.ts";
import { setActiveLocalBrain } from "../local-brain/local-brain-actions.ts";
import { detectProviderFromApiKey, type ProviderKeyDetection } from "./detect-provider-key.ts";

/** Those that the owner brings a key for, in the catalogue's order. */
export const ownKeyProviders = Object.values(ProviderCatalog).filter(({ id }) => id !== "gemini" && id !== "local");

/** Who thinks, as the owner sees it. A build without managed models has only the other two. */
export function brainSourceOf(provider: ProviderId): LlmMode {
  if (provider === "local") return "local_llm";
  return provider === "gemini" && isCloudGatewayConnected() ? "managed_cloud" : "byok";
}

function withProvider(settings: AppSettings, id: ProviderId, change: Partial<ProviderSettings>): AppSettings {
  return { ...settings, providers: { ...settings.providers, [id]: { ...settings.providers[id], ...change } } };
}

export function changeProvider(id: ProviderId, change: Partial<ProviderSettings>): Promise<Outcome> {
  return updateSettings((settings) => withProvider(settings, id, change));
}

/** From now on this provider answers the chats. A local model does so on the server that has it. */
export function answerWith(id: ProviderId, model?: string): Promise<Outcome> {
  if (id === "local") return setActiveLocalBrain(model || loadSettings().providers.local.defaultModel || ProviderCatalog.local.defaultModel);
  setLlmMode(brainSourceOf(id));
  return updateSettings((settings) => {
    const activeModel = model || settings.providers[id].defaultModel;
    return { ...withProvider(settings, id, { defaultModel: activeModel, enabled: true }), activeProvider: id, activeModel };
  });
}

/** Where a new key doesn't work, whoever has answered until now goes on. Gives his name, "" where nobody could. */
export async function goOnAsBefore(before: AppSettings, tried: ProviderId): Promise<string> {
  const { activeProvider, activeModel } = before;
  if (activeProvider === tried || needsProviderKey(before) || loadSettings().activeProvider !== tried) return "";
  await answerWith(activeProvider, activeModel);
  return ProviderCatalog[activeProvider].name;
}

/**
 * People type "GPT 5.4" and "Claude Opus 5", and providers know their models by one spelling only. Ollama's own page gives the
 * line for a terminal: "ollama run qwen3:8b".
 */
export function modelNamed(id: ProviderId, typed: string): string {
  const signs = (name: string) => name.toLowerCase().replace(/[^a-z\d]/g, "");
  const name = typed.replace(/^\s*ollama\s+(?:run|pull)\s+/i, "").trim();
  const wanted = signs(name);
  const { models = [], knownModels = [] } = ProviderCatalog[id];
  return (wanted && [...models, ...knownModels].find((model) => [signs(model), signs(model.replace(/.*\//, ""))].includes(wanted))) || name;
}

/** The model for this provider; where the provider answers the chats, theirs as well. */
export async function chooseModel(id: ProviderId, typed: string): Promise<Outcome> {
  const defaultModel = modelNamed(id, typed) || ProviderCatalog[id].defaultModel;
  const saved = await updateSettings((settings) => {
    const isActive = settings.activeProvider === id;
    return { ...withProvider(settings, id, { defaultModel }), ...(isActive && { activeModel: defaultModel }) };
  });
  if (id === "local" && loadSettings().activeProvider === id) void loadActiveModel(defaultModel);
  return saved;
}

/** The provider of the key answers from now on. A text that is no known key changes nothing. */
export function withDetectedKey(settings: AppSettings, key: string, chosen: ProviderId | null = null): AppSettings {
  const { providerId, defaultModel } = detectProviderFromApiKey(key, chosen);
  if (!providerId) return settings;
  const change = { apiKey: key.trim(), defaultModel, enabled: true };
  return { ...withProvider(settings, providerId, change), activeProvider: providerId, activeModel: defaultModel };
}

export async function saveDetectedProviderKey(
  key: string, chosen: ProviderId | null = null,
): Promise<{ detection: ProviderKeyDetection; saved: Outcome } | null> {
  const detection = detectProviderFromApiKey(key, chosen);
  if (!detection.providerId) return null;
  setLlmMode("byok");
  return { detection, saved: await updateSettings((settings) => withDetectedKey(settings, key, chosen)) };
}
