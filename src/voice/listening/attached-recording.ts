import type { ListeningMethods, VoiceEngine } from "../engine/engine-context.ts";
import { detectWhisperHallucination } from "./heard-words.ts";
import { hasLocalRecogniser, transcribeInHost } from "./local-recogniser.ts";
import { sampleRate } from "./microphone.ts";

const longestSamples = 60 * sampleRate;
/** A film is taken apart as a whole, which takes far more memory than its file. */
const mostBytes = 29_360_128;

export function createRecordingReader(engine: VoiceEngine): Pick<ListeningMethods, "transcribeAudioFileOrBuffer"> {
  return {
    async transcribeAudioFileOrBuffer(file) {
      try {
        if (!(await hasLocalRecogniser(engine))) return "";
        const sound = await new OfflineAudioContext(1, 1, sampleRate).decodeAudioData(await file.slice(0, mostBytes).arrayBuffer());
        const words = await transcribeInHost(sound.getChannelData(0).slice(0, longestSamples));
        return detectWhisperHallucination(words).isHallucination ? "" : words;
      } catch (error) {
        console.warn("transcribeAudioFileOrBuffer warning:", error);
        return "";
      }
    },
  };
}
