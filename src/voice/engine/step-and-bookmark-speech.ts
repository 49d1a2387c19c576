// Not built yet.
import type { StepSpeechMethods, VoiceEngine } from "./engine-context.ts";

export function createStepAndBookmarkSpeech(_engine: VoiceEngine): StepSpeechMethods {
  return {
    speakProjectDirectorCallout: () => {},
    advanceInstructionalStep: () => ({ ok: false }),
    repeatInstructionalStep: () => ({ ok: false }),
    bookmarkCurrentSpeechQueue: () => false,
    resumeBookmarkedSpeech: () => false,
  };
}
