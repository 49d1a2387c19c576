import { heardPart } from "#common/attachment-limits.ts";
import { sampleRate } from "#common/voice/speech-models.ts";
import type { ListeningMethods, VoiceEngine } from "../engine/engine-context.ts";
import { detectWhisperHallucination } from "./heard-words.ts";
import { hasLocalRecogniser, transcribeLocally } from "./local-recogniser.ts";

const longestSamples = heardPart * sampleRate;
/** A compressed minute takes less; the hours behind it would take gigabytes of memory. */
const minuteBytes = 3_000_000;
/** Some films can't be read from their beginning alone, and raw sound takes more. */
const mostBytes = 29_360_128;

export function createRecordingReader(engine: VoiceEngine): Pick<ListeningMethods, "transcribeAudioFileOrBuffer"> {
  return {
    async transcribeAudioFileOrBuffer(file) {
      try {
        if (!(await hasLocalRecogniser(engine))) return "";
        const beginning = await decode(file, minuteBytes).catch(() => null);
        const isEnough = beginning && (beginning.length >= longestSamples || file.size <= minuteBytes);
        const sound = isEnough ? beginning : await decode(file, mostBytes);
        const words = await transcribeLocally(allVoicesOf(sound));
        return detectWhisperHallucination(words).isHallucination ? "" : words;
      } catch (error) {
        console.warn("transcribeAudioFileOrBuffer warning:", error);
        return "";
      }
    },
  };
}

/** Of a telephone call, many programs record each side in a channel of its own. */
function allVoicesOf(sound: AudioBuffer): Float32Array {
  const channels = Array.from({ length: sound.numberOfChannels }, (_, channel) => sound.getChannelData(channel).subarray(0, longestSamples));
  return Float32Array.from(channels[0] ?? [], (_, at) => channels.reduce((sum, samples) => sum + (samples[at] ?? 0), 0) / channels.length);
}

async function decode(file: Blob, bytes: number): Promise<AudioBuffer> {
  return new OfflineAudioContext(1, 1, sampleRate).decodeAudioData(await file.slice(0, bytes).arrayBuffer());
}
