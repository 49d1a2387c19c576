import { botManager } from "#bots/manager/bot-manager.ts";
import { localModelHost, setLlmMode } from "#models/local/local-model-host.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { brainSourceOf } from "../../docks/settings/providers/provider-changes.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { experienceCards } from "./experience-cards.ts";
import { settingsWith, skillPacksWith, type OnboardingAnswers } from "./onboarding-answers.ts";

/** Puts the answers to work; the settings that come back are still to be stored. */
export async function finishOnboarding(answers: OnboardingAnswers): Promise<AppSettings> {
  const starterBots = experienceCards.filter(({ id }) => answers.pinnedCards.includes(id)).flatMap(({ botIds }) => botIds);
  await botManager.pinStarterBotIds(starterBots, skillPacksWith(answers, loadSettings()));
  if (answers.localModel) void setUpLocalModel(answers.localModel);
  // Another window may have changed some meanwhile.
  const settings = settingsWith(answers, loadSettings());
  setLlmMode(brainSourceOf(settings.activeProvider));
  return settings;
}

async function setUpLocalModel(model: string): Promise<void> {
  const isNew = !localModelHost.getProfile().installedOllamaModels.includes(model);
  localModelHost.updateConfig({ activeOllamaModel: model, splitBrainWorkerLocal: true });
  if (isNew) showToast(`${model} is being downloaded. It answers as soon as it is there.`, { tone: "running" });
  const { ok, message } = await localModelHost.autoSetupAndPullModel(model);
  if (isNew) showToast(message, { tone: ok ? "done" : "failed" });
}
