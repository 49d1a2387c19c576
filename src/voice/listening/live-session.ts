// Not built yet.
import type { ListeningMethods, VoiceEngine } from "../engine/engine-context.ts";

export function createListening(_engine: VoiceEngine): ListeningMethods {
  const refused = { ok: false as const, error: "Microphone capture API unavailable." };
  return {
    startLiveVoiceSession: async ({ onError }) => onError(refused.error),
    stopLiveVoiceSession: () => {},
    setMicMuted: () => false,
    setMicPausedForBotSpeech: () => {},
    openAttentionWindow: () => {},
    getAvailableMicrophones: async () => [],
    enrollOwnerVoiceprintInteractive: async () => refused,
    calibrateNearFieldNoiseFloorInteractive: async () => refused,
    transcribeAudioFileOrBuffer: async () => "",
    playLastRecordedMicAudio: async () => {},
  };
}
