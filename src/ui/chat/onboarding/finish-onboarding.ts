import { botManager } from "#bots/manager/bot-manager.ts";
import { setLlmMode } from "#models/local/local-model-host.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { isInstalled, takeIntoUse } from "../../docks/settings/local-brain/local-brain-actions.ts";
import { answerWith, brainSourceOf } from "../../docks/settings/providers/provider-changes.ts";
import { needsProviderKey } from "../start/needs-provider-key.ts";
import { experienceCards } from "./experience-cards.ts";
import { firstExperienceOf, settingsWith, skillPacksWith, type OnboardingAnswers } from "./onboarding-answers.ts";

/** Stores the settings and opens what the owner chose to begin with. */
export type CompleteOnboarding = (settings: AppSettings, firstExperience: string) => Promise<void>;

/** Puts the answers to work. */
export async function finishOnboarding(answers: OnboardingAnswers, complete: CompleteOnboarding): Promise<void> {
  const starterBots = experienceCards.filter(({ id }) => answers.pinnedCards.includes(id)).flatMap(({ botIds }) => botIds);
  await botManager.pinStarterBotIds(starterBots, skillPacksWith(answers, loadSettings()));
  // Another window may have changed some meanwhile.
  const settings = settingsWith(answers, loadSettings());
  setLlmMode(brainSourceOf(settings.activeProvider));
  await complete(settings, firstExperienceOf(answers));
  if (answers.localModel) void bringLocalModel(answers.localModel);
}

/** It answers the chats unless the owner has given a key, be it during the download. */
async function bringLocalModel(model: string): Promise<void> {
  await takeIntoUse(model, undefined, false);
  if (isInstalled(model) && needsProviderKey(loadSettings())) await answerWith("local", model);
}
