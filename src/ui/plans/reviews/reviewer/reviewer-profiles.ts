/*
 * Keeps the models that the owner sets up for reviews, and the choice of them, in the settings. A
 * profile lies under its ID in `planReviewerProfiles`, while `planReviewModel` points to it and
 * `planReviewSource` names the reviewer it belongs to. These three have to fit together, so
 * saving, deleting and restoring each change them in one update.
 */
import type { Outcome } from "#common/operations/operation-types.ts";
import { chosenReviewer, profileAsModel } from "#plans/reviews/reviewer/chosen-reviewer.ts";
import { providerIds, type ProviderId, type ReviewerModelProfile } from "#settings/app-settings.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { modelNamed } from "../../../docks/settings/providers/provider-changes.ts";

interface TypedProfile {
  label: string;
  modelId: string;
  apiKey: string;
  baseUrl: string;
}

/** Whose model it is that the owner sets up while he has chosen this reviewer. */
export function providerOfProfile(source: string, apiKey = ""): ProviderId {
  // With "vyra_cloud", a typed key leads to "gemini_byok" even if the gateway is connected.
  // Without a key, a connected gateway falls through to "gemini" below, as does a source that is
  // no provider ID.
  const needsOwnKey = source === "vyra_cloud" && (apiKey.trim() !== "" || !isCloudGatewayConnected());
  if (source === "web_ai" || needsOwnKey) return "gemini_byok";
  return providerIds.find((id) => id === source) ?? "gemini";
}

/** Saves the model and chooses it. Without an id it is a new one. */
export async function saveReviewerProfile(profileId: string, typed: TypedProfile): Promise<Outcome> {
  const modelId = typed.modelId.trim();
  if (!modelId) {
    return { ok: false, error: "Please enter an API Model ID (for example gemini-3.8-flash, gemini-4-argon, or your Carbon/Claude model ID)." };
  }
  if (loadSettings().isAwaitingSecrets) return { ok: false, error: "The vault hasn't answered yet. Try again in a moment." };
  // A new ID is made of the current time in base 36. An ID that is passed in replaces the profile
  // stored under it.
  const id = profileId || `custom_${Date.now().toString(36)}`;
  return updateSettings((settings) => {
    // Read from the settings that are being updated and not from an earlier load, so that the
    // provider fits the source they hold.
    const { source } = chosenReviewer(settings);
    const provider = providerOfProfile(source, typed.apiKey);
    const profile: ReviewerModelProfile = {
      label: typed.label.trim() || modelId,
      provider,
      modelId: modelNamed(provider, modelId),
      dedicatedApiKey: typed.apiKey.trim(),
      customBaseUrl: typed.baseUrl.trim(),
    };
    // "vyra_cloud" can also resolve to "gemini", so in that case the source stays as it was.
    // Otherwise the provider becomes the source, as when "web_ai" turns into "gemini_byok".
    return {
      ...settings,
      planReviewSource: provider === "gemini" ? source : provider,
      planReviewModel: profileAsModel(id),
      planReviewerProfiles: { ...settings.planReviewerProfiles, [id]: profile },
    };
  });
}

/**
 * The choice of model is emptied too, so that it can't point to a profile that is gone. The source
 * stays, which is why restoring needs to be told the earlier one.
 */
export function deleteReviewerProfile(profileId: string): Promise<Outcome> {
  return updateSettings((settings) => {
    const { [profileId]: _removed, ...planReviewerProfiles } = settings.planReviewerProfiles ?? {};
    return { ...settings, planReviewModel: "", planReviewerProfiles };
  });
}

/** The model as it was, chosen again with the reviewer that it was chosen for. */
export function restoreReviewerProfile(profileId: string, profile: ReviewerModelProfile, planReviewSource: string): Promise<Outcome> {
  return updateSettings((settings) => ({
    ...settings,
    planReviewSource,
    planReviewModel: profileAsModel(profileId),
    planReviewerProfiles: { ...settings.planReviewerProfiles, [profileId]: profile },
  }));
}
