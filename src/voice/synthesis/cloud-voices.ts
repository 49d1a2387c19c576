// Not built yet.
import type { CloudVoiceMethods, VoiceEngine } from "../engine/engine-context.ts";

const notBuilt = () => Promise.reject(new Error("This voice isn't there yet."));

export function createCloudVoices(_engine: VoiceEngine): CloudVoiceMethods {
  return {
    speakWithGemini: notBuilt,
    speakWithElevenLabs: notBuilt,
    speakWithF5TTS: notBuilt,
    speakThroughPairedComputer: async () => false,
    synthesizeGeminiWavBlob: async () => null,
    fetchElevenLabsVoices: async () => ({ ok: false, voices: [], message: "" }),
    testF5Server: async () => ({ ok: false, message: "" }),
    synthesizeRemoteVoiceReplyDataUrl: async () => null,
    auditionBotEmotion: async () => {},
  };
}
