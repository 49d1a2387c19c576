import { z } from "zod";
import { entriesByName, entriesOf } from "#common/stored/entries.ts";

export const providerIds = [
  "gemini", "gemini_byok", "claude", "openai", "openrouter", "groq", "deepseek", "local",
] as const;
export type ProviderId = (typeof providerIds)[number];

const text = z.string();
const number = z.number();
const flag = z.boolean();

export const providerSettingsSchema = z.object({
  /** Only in memory: the store holds settings without their secrets. */
  apiKey: text,
  baseUrl: text,
  defaultModel: text,
  /** The model last chosen for this provider. */
  model: text.optional(),
  enabled: flag.optional(),
  /** The owner's own prices, which metering prefers. */
  inputPricePer1M: number.optional(),
  outputPricePer1M: number.optional(),
  creditBalanceUsd: number.optional(),
});

const customPersonaSchema = z.object({
  id: text,
  name: text,
  shortDescription: text,
  promptInstructions: text,
  defaultEmotion: text,
  isCustom: z.literal(true),
  badge: text,
});

const reviewerProfileSchema = z.object({
  label: text,
  provider: z.enum(providerIds),
  modelId: text,
  /** The provider's own holds where these are missing. */
  dedicatedApiKey: text.optional(),
  customBaseUrl: text.optional(),
});

export const settingsSchema = z.object({
  activeProvider: z.enum(providerIds),
  activeModel: text,
  providers: z.record(z.enum(providerIds), providerSettingsSchema),
  /** The vault has not answered yet, so an empty key says nothing. Never stored. */
  isAwaitingSecrets: flag.optional(),
  maxTokens: number.optional(),
  temperature: number.optional(),
  ollamaModel: text.optional(),

  cloudTeacherProvider: text,
  cloudTeacherModel: text,
  cloudTeacherOnHiveMiss: flag.optional(),
  maxCloudTeacherSteps: number.optional(),
  preferHumanTeachBeforeCloud: flag.optional(),
  surgicalReviewerProvider: text.optional(),
  surgicalReviewerModel: text.optional(),
  planReviewSource: text.optional(),
  planReviewThinkingLevel: text.optional(),
  /** A model's name, or "profile:" and the id of a profile. */
  planReviewModel: text.optional(),
  /** Reviewers' models that the owner has set up himself, by id. */
  planReviewerProfiles: entriesByName(reviewerProfileSchema).optional(),
  /** For the owner's own model server that reviews plans. */
  councilServerToken: text.optional(),
  /** "auto", "off", "docked_web_ai" or "surgical_api". */
  seniorArchitectMode: text.optional(),
  /** Nothing goes to a cloud model. */
  strictLocalOnlyMode: flag.optional(),
  privacyModeLocalOnly: flag.optional(),
  /** The ids of the companies whose work the owner has marked as financial, payroll or tax data. */
  regulatedCompanies: entriesOf(text).optional(),

  autoSpeak: flag,
  voiceEnabled: flag,
  voiceDeliveryMode: text.optional(),
  speechVerbosity: number,
  ttsEngine: text,
  geminiVoice: text,
  kokoroVoice: text,
  voicePitch: number,
  voiceRate: number,
  selectedVoiceURI: text.optional(),
  selectedMicId: text.optional(),
  elevenlabsApiKey: text.optional(),
  elevenlabsVoiceId: text.optional(),
  elevenlabsModelId: text.optional(),
  elevenlabsStability: number.optional(),
  elevenlabsSimilarity: number.optional(),
  f5ttsUrl: text.optional(),
  f5ttsRefAudioUrl: text.optional(),
  f5ttsRefText: text.optional(),

  botPersonality: text,
  personality: text,
  customPersonalities: entriesOf(customPersonaSchema).optional(),
  ownerName: text.optional(),

  /** Always true exactly when the gear is "guarded". */
  browserSafeMode: flag,
  autonomyGear: z.enum(["guarded", "autonomous_standard"]),
  browserLaunchMode: text,
  allowHeadlessBackgroundBrowser: flag,
  directorQaEnabled: flag,
  directorQaMode: z.enum(["smoke", "e2e_functional"]),
  activeProjectPath: text.optional(),
  activeProjectTargetUrl: text.optional(),

  chatFontFamily: text.optional(),
  planDisplayMode: text.optional(),
  planExecutionGateMode: text.optional(),
  architectReviewDisplayMode: text.optional(),
  showTokenBurnPill: flag.optional(),
  hasCompletedOnboarding: flag,
  experienceModes: entriesOf(text).optional(),
  installedSkillPacks: entriesOf(text).optional(),
  preferredIde: text.optional(),

  remoteBridgeUrl: text.optional(),
  /** Where the network tools measure to. */
  networkProbeAddress: text.optional(),
  /** Opens sealed bots, here and on the owner's other computers. */
  packageSecret: text.optional(),
  /** Of OBS Studio's own server. */
  obsAddress: text.optional(),
  obsPassword: text.optional(),
  homeAssistantUrl: text.optional(),
  homeAssistantToken: text.optional(),
  smartLightSyncEnabled: flag.optional(),
  /** Of the television that is meant where none is named. */
  defaultSmartTvIp: text.optional(),
  // What one of their fields holds must not cost the others.
  telnyxConfig: z.looseObject({ enabled: flag.catch(false), autoVerifyInboxCode: flag.catch(true) }).optional(),
  fieldServiceConfig: z
    .looseObject({
      enabled: flag.optional().catch(undefined),
      crmProvider: text.optional().catch(undefined),
      defaultHourlyRateUsd: number.optional().catch(undefined),
      requireHumanPayrollGate: flag.optional().catch(undefined),
    })
    .optional(),
});

export type ProviderSettings = z.infer<typeof providerSettingsSchema>;
export type ReviewerModelProfile = z.infer<typeof reviewerProfileSchema>;
/** A persona that the owner wrote. */
export type CustomPersona = z.infer<typeof customPersonaSchema>;
/** Everything the owner chose. */
export type AppSettings = z.infer<typeof settingsSchema>;
