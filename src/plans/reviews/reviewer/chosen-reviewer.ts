import type { AppSettings, ReviewerModelProfile } from "#settings/app-settings.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";

interface ChosenReviewer {
  /** "vyra_cloud", "web_ai" or a provider's id. */
  source: string;
  model?: string;
  /** Missing where the provider's own hold. */
  apiKey?: string;
  baseUrl?: string;
}

const profilePrefix = "profile:";

/** Who reviews the owner's plans, as he last chose. */
export function chosenReviewer(settings: AppSettings): ChosenReviewer {
  const source = settings.planReviewSource || (isLocalOnly(settings) ? "local" : "vyra_cloud");
  const profileId = chosenProfileId(settings);
  if (profileId === null) return { source, model: settings.planReviewModel };
  const profile = settings.planReviewerProfiles?.[profileId];
  return { source, model: profile?.modelId, apiKey: profile?.dedicatedApiKey, baseUrl: profile?.customBaseUrl };
}

/** Null when he has chosen a plain model. */
export function chosenProfileId({ planReviewModel = "" }: AppSettings): string | null {
  return planReviewModel.startsWith(profilePrefix) ? planReviewModel.slice(profilePrefix.length) : null;
}

export function profileAsModel(profileId: string): string {
  return profilePrefix + profileId;
}

/** Profiles stand with the provider that their model is of. */
export function profilesOf(settings: AppSettings, source: string): [id: string, profile: ReviewerModelProfile][] {
  const provider = source === "vyra_cloud" ? "gemini" : source;
  return Object.entries(settings.planReviewerProfiles ?? {}).filter(([, profile]) => profile.provider === provider);
}
