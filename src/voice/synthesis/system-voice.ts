// Not built yet.
import type { SystemVoiceMethods, VoiceEngine } from "../engine/engine-context.ts";

export function createSystemVoice(_engine: VoiceEngine): SystemVoiceMethods {
  return { speakSentenceWithSystemPromise: async () => {}, getAvailableVoices: () => [] };
}
