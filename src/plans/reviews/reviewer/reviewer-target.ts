import { normalizeGeminiModel } from "#models/clients/gemini-models.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";

/** The reviewer's key may be missing: asking him then says whose the owner has to add. */
export interface ReviewerTarget {
  provider: ProviderId;
  model: string;
  apiKey: string;
  baseUrl: string;
}

/** What is missing stands in the settings. */
export interface ReviewerChoice {
  /** "vyra_cloud" for the hosted models, "auto_byok" for whichever provider the owner has a key of, or a provider's id. */
  providerOverride?: string;
  modelOverride?: string;
  apiKeyOverride?: string;
  baseUrlOverride?: string;
}

/** In the order in which they are tried. */
const ownKeyProviders: readonly ProviderId[] = ["claude", "openai", "gemini_byok", "openrouter", "deepseek", "groq"];

/** Which model reviews, and how it is reached. */
export function resolveReviewerTarget(settings: AppSettings, choice: ReviewerChoice = {}): ReviewerTarget {
  const inSettings = settings.surgicalReviewerProvider || "auto_byok";
  const wanted = choice.providerOverride || inSettings;
  const provider = providerFor(settings, wanted);
  // What was chosen for one provider is wrong for another, and a key mustn't reach a foreign address.
  const isInstead = wanted !== "auto_byok" && provider !== (wanted === "vyra_cloud" ? "gemini" : wanted);
  const { modelOverride, apiKeyOverride, baseUrlOverride }: ReviewerChoice = isInstead ? {} : choice;
  const modelInSettings = wanted === inSettings && !isInstead ? settings.surgicalReviewerModel : "";
  const model = modelOverride?.trim() || modelInSettings?.trim();
  const own = settings.providers[provider];
  const { defaultModel, defaultBaseUrl } = ProviderCatalog[provider];
  return {
    provider,
    model: nameOf(provider, model || own.defaultModel || defaultModel),
    apiKey: apiKeyOverride?.trim() || own.apiKey.trim(),
    baseUrl: baseUrlOverride?.trim() || own.baseUrl.trim() || defaultBaseUrl,
  };
}

function providerFor(settings: AppSettings, wanted: string): ProviderId {
  const isHosted = isCloudGatewayConnected();
  if (isProvider(wanted) && (wanted !== "gemini" || isHosted)) return wanted;
  if (isLocalOnly(settings)) return "local";
  if (wanted === "vyra_cloud" && isHosted) return "gemini";
  const withKey = ownKeyProviders.filter((id) => settings.providers[id].apiKey.trim());
  return withKey.find((id) => id === settings.activeProvider) ?? withKey[0] ?? (isHosted ? "gemini" : "local");
}

function nameOf(provider: ProviderId, model: string): string {
  return provider === "gemini" || provider === "gemini_byok" ? normalizeGeminiModel(model) : model;
}

export function isProvider(id: string): id is ProviderId {
  return Object.hasOwn(ProviderCatalog, id);
}
