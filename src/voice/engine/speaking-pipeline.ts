// Not built yet.
import type { SpeakingMethods, VoiceEngine } from "./engine-context.ts";

export function createSpeakingPipeline(_engine: VoiceEngine): SpeakingMethods {
  return {
    speak: async (_text, _settings, options) => options?.onEnd?.(),
    enqueueLiveSentence: () => {},
    processLiveSentenceQueue: async () => {},
    triggerLookaheadPrefetch: () => {},
    triggerLookaheadPrefetchForKokoro: () => {},
    speakSingleSentence: async () => {},
    commitPendingPlaybackStart: () => {},
    playExpressiveVocalSound: () => {},
    stopSpeaking: () => {},
  };
}
