import type { AppSettings } from "#settings/app-settings.ts";
import { currentSettings, loadSettings, updateSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { isTalkHeld } from "./live-voice.ts";

/** Whether the owner only reads what bots say. While the microphone is on he hears them, unless he has silenced that, too. */
export function useIsSilent(): boolean {
  const isHeld = useServiceState(isTalkHeld);
  const isTalking = useServiceState(botVoiceEngine.status, ({ isLiveSession }) => isLiveSession) && !isHeld;
  return useServiceState(currentSettings, ({ voiceEnabled, autoSpeak }) => !voiceEnabled || !(autoSpeak || isTalking));
}

/** At once, and until he wants to hear them again. */
export function silenceReplies(): void {
  const choice = botVoiceEngine.isLiveSession ? { voiceEnabled: false } : { autoSpeak: false };
  void updateSettings((settings) => ({ ...settings, ...choice }));
  botVoiceEngine.stopSpeaking();
}

export function hearReplies(): void {
  const { isLiveSession } = botVoiceEngine;
  void updateSettings((settings) => ({ ...settings, voiceEnabled: true, autoSpeak: settings.autoSpeak || !isLiveSession }));
}

/** For what he asks to hear with a button, also while replies are silent. */
export function audibly(): AppSettings {
  return { ...loadSettings(), voiceEnabled: true };
}
