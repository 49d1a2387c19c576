/*
 * Gathers for a voice engine the methods that run speech models in workers, with Kokoro's taken
 * from `createKokoroSynthesis`.
 */
import type { SpeechWorkerMethods, VoiceEngine } from "../engine/engine-context.ts";
import { createKokoroSynthesis } from "./kokoro-synthesis.ts";

export function createSpeechWorkers(engine: VoiceEngine): SpeechWorkerMethods {
  return {
    ...createKokoroSynthesis(engine),
    // Not built yet.
    transcribeWithWhisperInWorker: async () => "",
    scheduleWhisperIdleRelease: () => {},
  };
}
