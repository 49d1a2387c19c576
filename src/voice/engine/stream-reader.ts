// Not built yet.
import type { StreamReaderMethods, VoiceEngine } from "./engine-context.ts";

export function createStreamReader(_engine: VoiceEngine): StreamReaderMethods {
  return { feedStreamingText: () => {}, startNewStepSpeech: () => {} };
}
