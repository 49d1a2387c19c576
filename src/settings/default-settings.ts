import { providerIds, type AppSettings, type ProviderId, type ProviderSettings } from "./app-settings.ts";
import { ProviderCatalog } from "./provider-catalog.ts";

/** What holds until the owner chooses. */
export const defaultSettings: AppSettings = {
  activeProvider: "gemini",
  activeModel: ProviderCatalog.gemini.defaultModel,
  providers: Object.fromEntries(
    providerIds.map((id) => {
      const { defaultBaseUrl: baseUrl, defaultModel } = ProviderCatalog[id];
      return [id, { apiKey: "", baseUrl, defaultModel }];
    }),
  ) as Record<ProviderId, ProviderSettings>,
  cloudTeacherProvider: "auto",
  cloudTeacherModel: "auto",

  autoSpeak: true,
  voiceEnabled: true,
  speechVerbosity: 2,
  ttsEngine: "gemini",
  geminiVoice: "Aoede",
  kokoroVoice: "af_heart",
  voicePitch: 1,
  voiceRate: 1,
  elevenlabsApiKey: "",

  botPersonality: "flirty_pro",
  personality: "flirty_pro",

  browserSafeMode: false,
  autonomyGear: "autonomous_standard",
  browserLaunchMode: "always_full",
  allowHeadlessBackgroundBrowser: false,
  directorQaEnabled: true,
  directorQaMode: "smoke",

  hasCompletedOnboarding: false,
  experienceModes: ["companion"],
  installedSkillPacks: [],

  homeAssistantToken: "",
};
