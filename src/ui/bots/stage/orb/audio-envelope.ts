/*
 * Turns the raw loudness and mouth of a voice into smooth levels and a small wave for drawing.
 * Each call either follows a voice that is heard or lets everything fade, then returns the one
 * frame that the closure keeps. Rates apply per call, so the speed depends on how often a view
 * draws.
 */
import type { BotOutputAudioFeatures } from "#voice/voice-types.ts";

/** How a voice moves what is drawn. Levels are 0 to 1; the wave goes to both sides of 0. */
export interface AudioEnvelopeFrame {
  rms: number;
  /** The loudness, with whatever is only noise left out. */
  spineDrive: number;
  low: number;
  mid: number;
  high: number;
  wave: readonly number[];
  active: boolean;
}

const waveLength = 16;

export type AudioEnvelope = (isSpeaking: boolean, features: BotOutputAudioFeatures | null, timeSeconds: number) => AudioEnvelopeFrame;

/** Follows a voice softly: quick to rise, slow to fall. Each animated view keeps its own. The same frame object comes back each time. */
export function createAudioEnvelope(): AudioEnvelope {
  const wave: number[] = Array.from({ length: waveLength }, () => 0);
  // Holds the same wave array that the functions below change in place. Whoever needs an earlier
  // value has to copy it.
  const frame = { rms: 0, spineDrive: 0, low: 0, mid: 0, high: 0, wave, active: false };

  function release(): void {
    frame.rms *= 0.86;
    frame.spineDrive *= 0.8;
    frame.low *= 0.86;
    frame.mid *= 0.86;
    frame.high *= 0.84;
    for (let index = 0; index < waveLength; index += 1) wave[index] = (wave[index] ?? 0) * 0.82;
    // Shrinking by a factor never reaches 0, so small remains are cut off here.
    if (frame.rms < 0.002 && frame.spineDrive < 0.002) Object.assign(frame, { rms: 0, spineDrive: 0, low: 0, mid: 0, high: 0 });
  }

  function follow(level: number, mouth: number, t: number): void {
    const loudest = Math.max(level, 0.92 * mouth);
    // Held at 0 before the power, since a negative number to the power 0.88 is NaN and would stay
    // in the frame. A level of 0.5 with a closed mouth gives about 0.56, and a drive of 0.77.
    const loudness = Math.min(1, Math.max(0, (loudest - 0.07) / 0.83) ** 0.88);
    const drive = share((loudest - 0.02) / 0.05) * (0.48 + 0.52 * loudness);
    frame.spineDrive += (drive - frame.spineDrive) * (drive > frame.spineDrive ? 0.52 : 0.22);

    const energy = Math.min(1, 0.58 * level ** 1.2 + 0.48 * mouth ** 1.1);
    // The three bands aren't measured: they are sines of the time, scaled by the energy of the
    // voice.
    const slow = Math.max(0, Math.sin(8.4 * t + 1.4 * Math.sin(2.3 * t)));
    const quick = 0.68 * Math.max(0, Math.sin(13.1 * t + 1.1));
    const sharp = Math.max(0, Math.sin(21.7 * t)) ** 6;
    const low = Math.min(1, 0.88 * slow * energy);
    const mid = Math.min(1, (0.52 * slow + 0.76 * quick) * energy);
    const high = Math.min(1, (0.95 * sharp + 0.35 * quick) * energy);
    const rms = Math.min(1, 0.46 * low + 0.36 * mid + 0.28 * high);
    const rate = rms > frame.rms ? 0.38 : 0.16;
    frame.rms += (rms - frame.rms) * rate;
    frame.low += (low - frame.low) * rate;
    frame.mid += (mid - frame.mid) * rate;
    frame.high += (high - frame.high) * 0.42;

    for (let index = 0; index < waveLength; index += 1) {
      const angle = t * (9 + 1.35 * index) + 0.75 * index;
      const target = 0.56 * Math.sin(angle) * frame.low + 0.46 * Math.cos(1.6 * angle) * frame.mid + 0.46 * Math.sin(2.9 * angle) * frame.high;
      wave[index] = 0.64 * (wave[index] ?? 0) + 0.36 * target;
    }
  }

  return (isSpeaking, features, timeSeconds) => {
    const level = share(features?.rms);
    // Without a number for the mouth, the loudness moves it.
    const mouth = typeof features?.mouthOpenY === "number" ? share(features.mouthOpenY) : level;
    if (isSpeaking && features?.active && (level >= 0.022 || mouth >= 0.018)) follow(level, mouth, timeSeconds);
    else release();
    // Stays true after the last word until both levels have faded: from 1, rms takes 36 calls.
    frame.active = frame.rms > 0.005 || frame.spineDrive > 0.005;
    return frame;
  };
}

/** What is no number counts as silence. */
function share(value = 0): number {
  return Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0;
}
