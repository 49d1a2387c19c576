// Not built yet.
import type { SpeechWorkerMethods, VoiceEngine } from "../engine/engine-context.ts";

export function createSpeechWorkers(_engine: VoiceEngine): SpeechWorkerMethods {
  return {
    initKokoroWorker: () => {},
    waitForKokoroReady: async () => false,
    generateKokoroWavInWorker: () => Promise.reject(new Error("Kokoro worker unavailable")),
    forgetWaitingRenderings: () => {},
    transcribeWithWhisperInWorker: async () => "",
    scheduleWhisperIdleRelease: () => {},
  };
}
