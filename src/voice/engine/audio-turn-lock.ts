// Not built yet.
import type { AudioTurnMethods, VoiceEngine } from "./engine-context.ts";

export function createAudioTurnLock(_engine: VoiceEngine): AudioTurnMethods {
  return {
    getActiveGlobalSpeaker: () => null,
    acquireGlobalAudioTurnLock: () => {},
    releaseGlobalAudioTurnLock: () => {},
    isAnotherBotSpeaking: () => false,
  };
}
