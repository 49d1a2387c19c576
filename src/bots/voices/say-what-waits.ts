import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { botManager } from "../manager/bot-manager.ts";

/** The bot says what it has kept for the owner. */
export function sayWhatWaits(botId: string): void {
  const { spokenText } = botManager.consumePendingSpokenAlert(botId);
  if (spokenText) botVoiceEngine.speak(spokenText, loadSettings(), { speakerBotId: botId, splitFirstClauseForLowLatency: true });
}
