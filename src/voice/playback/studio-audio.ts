// Not built yet.
import type { PlaybackMethods, VoiceEngine } from "../engine/engine-context.ts";

export function createPlayback(_engine: VoiceEngine): PlaybackMethods {
  return {
    playAudioBlob: async () => {},
    silencePlayback: () => {},
    scheduleStudioCtxIdleSuspend: () => {},
    evaluateTextPhonemeTarget: () => ({ targetOpenY: 0, targetFormX: 0, isBilabialStop: false, isSibilant: false, textPitchAccent: 0 }),
    getBotOutputAudioFeatures: () => ({ active: false, rms: 0, mouthOpenY: 0, mouthFormX: 0, pitchAccent: 0 }),
  };
}
