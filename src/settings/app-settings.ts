export type ProviderId =
  | "gemini"
  | "gemini_byok"
  | "claude"
  | "openai"
  | "openrouter"
  | "groq"
  | "deepseek"
  | "local";

export interface ProviderSettings {
  /** Only in memory: the store holds settings without their secrets. */
  apiKey: string;
  baseUrl: string;
  defaultModel: string;
  /** The model last chosen for this provider. */
  model?: string;
  enabled?: boolean;
  /** The owner's own prices, which metering prefers. */
  inputPricePer1M?: number;
  outputPricePer1M?: number;
  creditBalanceUsd?: number;
}

/** Everything the owner chose. */
export interface AppSettings {
  activeProvider: ProviderId;
  activeModel: string;
  providers: Record<ProviderId, ProviderSettings>;
  maxTokens?: number;
  temperature?: number;
  ollamaModel?: string;

  cloudTeacherProvider: string;
  cloudTeacherModel: string;
  cloudTeacherOnHiveMiss?: boolean;
  preferHumanTeachBeforeCloud?: boolean;
  surgicalReviewerProvider?: string;
  surgicalReviewerModel?: string;
  planReviewSource?: string;
  planReviewThinkingLevel?: string;
  planReviewModel?: string;
  planReviewMode?: string;
  seniorArchitectMode?: boolean;
  /** Nothing goes to a cloud model. */
  strictLocalOnlyMode?: boolean;
  privacyModeLocalOnly?: boolean;

  autoSpeak: boolean;
  voiceEnabled: boolean;
  voiceDeliveryMode?: string;
  speechVerbosity: number;
  ttsEngine: string;
  geminiVoice: string;
  kokoroVoice: string;
  voicePitch: number;
  voiceRate: number;
  selectedVoiceURI?: string;
  selectedMicId?: string;
  elevenlabsApiKey?: string;
  elevenlabsVoiceId?: string;
  elevenlabsModelId?: string;
  elevenlabsStability?: number;
  elevenlabsSimilarity?: number;
  f5ttsUrl?: string;
  f5ttsRefAudioUrl?: string;
  f5ttsRefText?: string;

  botPersonality: string;
  personality: string;
  customPersonalities?: { id: string; name: string; prompt: string }[];
  ownerName?: string;

  /** Always true exactly when the gear is "guarded". */
  browserSafeMode: boolean;
  autonomyGear: "guarded" | "autonomous_standard";
  browserLaunchMode: string;
  allowHeadlessBackgroundBrowser: boolean;
  directorQaEnabled: boolean;
  directorQaMode: "smoke" | "e2e_functional";
  activeProjectPath?: string;
  activeProjectTargetUrl?: string;

  chatFontFamily?: string;
  planDisplayMode?: string;
  planExecutionGateMode?: string;
  architectReviewDisplayMode?: string;
  showTokenBurnPill?: boolean;
  hasCompletedOnboarding: boolean;
  experienceModes?: string[];
  installedSkillPacks?: string[];
  preferredIde?: string;

  remoteBridgeUrl?: string;
  homeAssistantUrl?: string;
  homeAssistantToken?: string;
  smartLightSyncEnabled?: boolean;
  defaultSmartTvIp?: string;
  telnyxConfig?: { enabled: boolean; autoVerifyInboxCode: boolean } & Record<string, unknown>;
  fieldServiceConfig?: {
    enabled: boolean;
    crmProvider?: string;
    defaultHourlyRateUsd?: number;
    requireHumanPayrollGate?: boolean;
  } & Record<string, unknown>;
}
