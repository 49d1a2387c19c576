/*
 * Wraps recorded samples as a WAV file and plays it as a sound of the engine, with listening
 * paused from before the start until the sound has ended.
 */
import { sampleRate } from "#common/voice/speech-models.ts";
import type { VoiceEngine } from "../engine/engine-context.ts";
import { samplesToWav } from "../synthesis/wav-shaping.ts";

/**
 * Added to the clip's own length, for loading and starting: three seconds of speech get five at
 * the longest.
 */
const sparePlayMs = 2000;

/** Unchanged, as the microphone has heard it. Meanwhile nobody listens, or it would be understood once more. */
export async function playRecorded(engine: VoiceEngine, samples: Float32Array): Promise<void> {
  engine.stopSpeaking({ makesRoom: true });
  engine.setMicPausedForBotSpeech(true);
  const address = URL.createObjectURL(new Blob([samplesToWav(samples, sampleRate)], { type: "audio/wav" }));
  const audio = new Audio(address);
  const sound = engine.startSound({
    longestMs: (samples.length / sampleRate) * 1000 + sparePlayMs,
    silence() {
      audio.pause();
      URL.revokeObjectURL(address);
    },
  });
  audio.onended = sound.end;
  audio.onerror = sound.end;
  // A refused play() ends the sound as well, or the wait below could keep the microphone paused.
  await audio.play().catch(sound.end);
  await sound.ended;
  engine.setMicPausedForBotSpeech(false);
}
