/*
 * Estimates from the time since a sentence began which letter is being spoken, and combines the
 * mouth shape for it with the measured loudness of the current sound. The result moves half of the
 * way from the last features towards the new ones, so the last features and the time they were
 * measured are kept between calls and shared by whoever asks. With no sound there is nothing to
 * ease: the features fall back to silence.
 */
import { loadSettings } from "#settings/settings-store.ts";
import { paceOf } from "../engine/chosen-voice.ts";
import type { PlaybackMethods, VoiceEngine } from "../engine/engine-context.ts";
import type { BotOutputAudioFeatures, TextPhonemeTarget } from "../voice-types.ts";
import type { Sound } from "./one-sound.ts";

const charactersPerSecond = 14.5;
/** Several faces ask, each for itself, within one frame. */
const frameMs = 16;
/** Of the way to where the mouth should be, with each frame. */
const smoothing = 0.5;
const quiet = 0.025;

const closed: TextPhonemeTarget = { targetOpenY: 0, targetFormX: 0, isBilabialStop: false, isSibilant: false, textPitchAccent: 0 };
const silent: BotOutputAudioFeatures = { active: false, rms: 0, mouthOpenY: 0, mouthFormX: 0, pitchAccent: 0 };

/** Moves the mouth: the letters tell its shape, the sound how far it opens. */
export function createLipSync(
  engine: VoiceEngine, currentSound: () => Sound | null,
): Pick<PlaybackMethods, "evaluateTextPhonemeTarget" | "getBotOutputAudioFeatures"> {
  let features = silent;
  let measuredAt = -Infinity;

  return {
    evaluateTextPhonemeTarget,

    getBotOutputAudioFeatures() {
      const now = performance.now();
      // Callers within one frame get the same object: measuring again would move the mouth another
      // half of the way for each face that asks.
      if (now - measuredAt < frameMs) return features;
      measuredAt = now;
      const sound = currentSound();
      features = sound ? follow(features, sound, now) : silent;
      return features;
    },
  };

  function follow(before: BotOutputAudioFeatures, { analyser }: Sound, now: number): BotOutputAudioFeatures {
    const { targetOpenY, targetFormX, isBilabialStop, textPitchAccent } = evaluateTextPhonemeTarget(now);
    // The system's voice can't be measured.
    const rms = analyser ? levelOf(analyser) : targetOpenY / 4;
    // Four times the level, at most 1: 0.1 gives 0.4, and 0.25 or more is full. Without an
    // analyser the division by 4 above cancels out, and the letter's opening stands in for the
    // loudness.
    const loudness = rms < quiet ? 0 : Math.min(1, rms * 4);
    const towards = (from: number, to: number) => from + (to - from) * smoothing;
    return {
      active: true,
      rms,
      mouthOpenY: towards(before.mouthOpenY, isBilabialStop ? 0 : loudness * (0.3 + 0.7 * targetOpenY)),
      mouthFormX: towards(before.mouthFormX, targetFormX),
      pitchAccent: towards(before.pitchAccent, loudness * textPitchAccent),
    };
  }

  function evaluateTextPhonemeTarget(timeMs: number): TextPhonemeTarget {
    const sentence = engine.getStatus().currentSpokenSentence.trim();
    // After 1000 ms at pace 1 that is letter 14. Past the end of the sentence the slice is empty,
    // and the mouth closes.
    const index = Math.floor((Math.max(0, timeMs - engine.sentenceStartedAtMs) / 1000) * charactersPerSecond * paceOf(loadSettings()));
    return targetOf(sentence.slice(index, index + 2).toLowerCase(), Math.sin(0.028 * timeMs));
  }
}

/** The mouth for a letter, of which the next one can make another sound. */
function targetOf(letters: string, wave: number): TextPhonemeTarget {
  // The wave runs from -1 to 1 about 4.5 times a second, so a held vowel sways between 0.56 and 1
  // of its full opening.
  const vowel = 0.78 + 0.22 * wave;
  const wide = 0.8 + 0.2 * wave;
  if (/^(?:[\s,.;!?—:-]|$)/.test(letters)) return closed;
  if (/^[mbp]/.test(letters)) return { ...closed, targetFormX: -0.1, isBilabialStop: true, textPitchAccent: 0.1 };
  if (/^[szfvtd]/.test(letters)) return { ...closed, targetOpenY: 0.15, targetFormX: 0.22, isSibilant: true, textPitchAccent: 0.15 };
  if (/^[ouw]/.test(letters)) return { ...closed, targetOpenY: 0.64 * vowel, targetFormX: -0.65, textPitchAccent: 0.58 * vowel };
  // This has to come before the test for "a", which would take "ay" as well.
  if (/^(?:[eiy]|ay)/.test(letters)) return { ...closed, targetOpenY: 0.56 * vowel, targetFormX: 0.55, textPitchAccent: 0.52 * vowel };
  if (letters.startsWith("a")) return { ...closed, targetOpenY: 0.86 * wide, targetFormX: 0.35, textPitchAccent: 0.78 * wide };
  return { ...closed, targetOpenY: 0.32, targetFormX: 0.05, textPitchAccent: 0.22 };
}

function levelOf(analyser: AnalyserNode): number {
  const samples = new Float32Array(analyser.fftSize);
  analyser.getFloatTimeDomainData(samples);
  return Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length);
}
