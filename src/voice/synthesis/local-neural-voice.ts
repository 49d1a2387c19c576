// Not built yet.
import type { LocalVoiceMethods, VoiceEngine } from "../engine/engine-context.ts";

export function createLocalNeuralVoice(_engine: VoiceEngine): LocalVoiceMethods {
  return {
    synthesizeWithKokoroAndPlay: async () => false,
    synthesizeKokoroSentenceBlob: async () => null,
    auditionLocalRustEmotionalVoice: async () => {},
  };
}
