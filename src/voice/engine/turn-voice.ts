// Not built yet.
import type { TurnVoiceMethods, VoiceEngine } from "./engine-context.ts";

export function createTurnVoice(_engine: VoiceEngine): TurnVoiceMethods {
  return {
    cleanTextForSpeech: (text) => text.trim(),
    getEmotionalVoiceParams: () => ({ rate: 1, pitch: 1 }),
    getLockedKokoroParams: (_settings, preferredVoice = "af_heart") => ({ voice: preferredVoice, speed: 1 }),
    prependAcousticBreathOrSighToWav: (wav) => wav,
    resetStreamingSpeech: () => {},
  };
}
