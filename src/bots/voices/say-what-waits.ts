import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { botManager } from "../manager/bot-manager.ts";

/** The bot says what it has kept for the owner: as much of it as he hears of other replies. */
export function sayWhatWaits(botId: string): void {
  const { spokenText } = botManager.consumePendingSpokenAlert(botId);
  const settings = loadSettings();
  if (!spokenText || !(settings.autoSpeak || botVoiceEngine.isLiveSession)) return;
  botVoiceEngine.startNewStepSpeech();
  botVoiceEngine.feedStreamingText(spokenText, settings, true);
}
