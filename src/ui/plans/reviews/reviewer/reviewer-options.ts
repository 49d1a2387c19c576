/*
 * Turns the owner's settings into lists of options and a line of text: the reviewers that may be
 * chosen, the models that the chosen one offers, and who would review now. The chosen source leads
 * the way: it is resolved to a provider, whose catalogue entry gives the names. Nothing is kept
 * between calls, but the state of the cloud gateway and the installed local models are read
 * afresh, so the same settings can give another list later.
 */
import { localModelHost } from "#models/local/local-model-host.ts";
import { chosenProfileId, chosenReviewer, profileAsModel, profilesOf } from "#plans/reviews/reviewer/chosen-reviewer.ts";
import { resolveReviewerTarget } from "#plans/reviews/reviewer/reviewer-target.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";

interface Option {
  value: string;
  label: string;
  hint?: string;
}

const webChat = { value: "web_ai", label: "An AI chat on the web", hint: "In your own account there" };

/** Those that the owner's settings allow. */
export function reviewerSources(settings: AppSettings): Option[] {
  // Gemini and the local provider are taken out so that the mapping over the rest doesn't list
  // them. The local one returns as the last entry, or as the only one.
  const { gemini: _hosted, local, ...others } = ProviderCatalog;
  const ownComputer = { value: local.id, label: local.name };
  if (isLocalOnly(settings)) return [ownComputer];
  const hosted = { value: "vyra_cloud", label: isCloudGatewayConnected() ? "The managed reviewer" : "Whoever is at hand" };
  // A key of nothing but spaces counts as missing. The hint is only a remark: a provider without a
  // key stays in the list.
  const withKeys = Object.values(others).map(({ id, name }) => ({
    value: id, label: name, hint: settings.providers[id].apiKey.trim() ? undefined : "No API key yet",
  }));
  return [hosted, webChat, ...withKeys, ownComputer];
}

/** A chat on the web has its own, and whoever is at hand is asked with his usual one. */
export function hasModels(source: string): boolean {
  return source !== webChat.value && (source !== "vyra_cloud" || isCloudGatewayConnected());
}

export function reviewerModels(settings: AppSettings): Option[] {
  const { source } = chosenReviewer(settings);
  const { provider, model } = resolveReviewerTarget(settings, { providerOverride: source });
  const { models = [], defaultModel } = ProviderCatalog[provider];
  const installed = provider === "local" ? localModelHost.getState().installedOllamaModels : [];
  // A chosen profile is left out here, since the profiles are added below under their own labels.
  // A plain model name is kept even if the catalogue doesn't know it.
  const chosen = chosenProfileId(settings) === null && settings.planReviewModel ? [settings.planReviewModel] : [];
  // The set drops duplicates and keeps the order of insertion. With the resolved model "b",
  // catalogue models "a" and "b" and the default "a", the list is "b", "a". For the local
  // provider, the installed models take the place of the default.
  const names = new Set([model, ...chosen, ...models, ...(provider === "local" ? installed : [defaultModel])]);
  return [
    ...[...names].map((name) => ({ value: name, label: name })),
    ...profilesOf(settings, source).map(([id, { label, modelId }]) => ({
      value: profileAsModel(id), label, hint: label === modelId ? undefined : modelId,
    })),
  ];
}

/** Who would review now. */
export function describeReviewer(settings: AppSettings): string {
  const { source, model } = chosenReviewer(settings);
  if (source === webChat.value) return webChat.label;
  const target = resolveReviewerTarget(settings, { providerOverride: source, modelOverride: model });
  return `${ProviderCatalog[target.provider].name} · ${target.model}`;
}
