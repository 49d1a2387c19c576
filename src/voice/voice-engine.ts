// Not built yet.
import type { BotVoiceProfile } from "#bots/voices/voice-profile.ts";
import type { AppSettings } from "#settings/app-settings.ts";

export interface SpeakOptions {
  speakerBotId?: string;
  splitFirstClauseForLowLatency?: boolean;
}

/** Speaks nothing so far. */
export const botVoiceEngine = {
  getStatus: () => ({ isLiveSession: false }),
  setActiveBotVoiceProfile(_profile: BotVoiceProfile, _botId: string): void {},
  speak(_text: string, _settings: AppSettings, _options: SpeakOptions = {}): void {},
  /** The whole text of a reply that still streams in. */
  feedStreamingText(_text: string, _settings: AppSettings, _isFinal: boolean): void {},
  resetStreamingSpeech(): void {},
  stopSpeaking(): void {},
  /** "main" asks for the studio itself. */
  isAnotherBotSpeaking: (_botId: string) => false,
};
