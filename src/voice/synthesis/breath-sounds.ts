/*
 * Makes a short breathing noise and splices it between the header and the samples of a WAV sound.
 * The cues and the number of words choose the kind of breath, the voice its depth, and breathiness
 * its loudness. The input buffer is left alone: the result is a new one with corrected sizes, or
 * the same buffer where there is nothing to add.
 */
import type { ExpressionCues } from "../voice-types.ts";

type BreathCues = Pick<ExpressionCues, "wantsSigh" | "wantsGasp" | "wantsIntakeBreath">;

interface BreathSound {
  seconds: number;
  /** Of the upper resonance, at the beginning and at the end. */
  hertz: readonly [number, number];
}

const headerLength = 44;
/** Who says so many words takes a breath first. */
const wordsOfOneBreath = 11;
const sigh: BreathSound = { seconds: 0.36, hertz: [1650, 980] };
const gasp: BreathSound = { seconds: 0.14, hertz: [1820, 1820] };
const breath: BreathSound = { seconds: 0.16, hertz: [1450, 1450] };
const maleVoice = /^[ab]m_|fenrir|puck|charon|orus/i;

/** Puts a breath, a gasp or a sigh before a spoken sentence. Any other sound than mono 16-bit samples comes back as it was. */
export function breathBefore(
  wav: ArrayBuffer, cues: BreathCues, wordCount: number, { voice, breathiness = 75 }: { voice: string; breathiness?: number },
): ArrayBuffer {
  const sound = soundFor(cues, wordCount);
  if (!sound || wav.byteLength <= headerLength) return wav;
  const header = new DataView(wav, 0, headerLength);
  // Read from a WAV header: 1 is uncompressed PCM, then come the channels and the bits of a
  // sample.
  const [format, channels, bits] = [20, 22, 34].map((offset) => header.getUint16(offset, true));
  if (format !== 1 || channels !== 1 || bits !== 16) return wav;

  const samples = breathe(sound, header.getUint32(24, true) || 24_000, maleVoice.test(voice), (breathiness / 100) * 0.085);
  const whole = new Uint8Array(wav.byteLength + samples.byteLength);
  whole.set(new Uint8Array(wav, 0, headerLength));
  whole.set(new Uint8Array(samples.buffer), headerLength);
  whole.set(new Uint8Array(wav, headerLength), headerLength + samples.byteLength);
  const view = new DataView(whole.buffer);
  // Both sizes must count the added bytes, or a player may stop before the sentence ends.
  view.setUint32(4, whole.byteLength - 8, true);
  view.setUint32(40, whole.byteLength - headerLength, true);
  return whole.buffer;
}

function soundFor({ wantsSigh, wantsGasp, wantsIntakeBreath }: BreathCues, wordCount: number): BreathSound | null {
  if (wantsSigh) return sigh;
  if (wantsGasp) return gasp;
  return wantsIntakeBreath || wordCount >= wordsOfOneBreath ? breath : null;
}

/** Noise through two resonances of the throat; a sigh has some voice in it. */
function breathe(sound: BreathSound, sampleRate: number, isMale: boolean, gain: number): Int16Array<ArrayBuffer> {
  const count = Math.floor(sampleRate * sound.seconds);
  const throat = isMale ? 0.84 : 1;
  const pitch = isMale ? 122 : 225;
  const [from, to] = sound.hertz;
  const low = resonator(0.94, sampleRate);
  const high = resonator(0.92, sampleRate);
  return Int16Array.from({ length: count }, (_, index) => {
    const part = index / count;
    const noise = Math.random() * 2 - 1;
    // Both curves start at 0 and come back to about 0 at the end, so that the breath joins the
    // speech without a click. A sigh is strongest after about a third of its length.
    const envelope = sound === sigh ? Math.sin(Math.PI * part ** 0.65) : Math.sin(Math.PI * part) * (1 - 0.25 * part);
    const voiced = sound === sigh ? Math.sin((2 * Math.PI * (pitch - 24 * part) * index) / sampleRate) * 0.22 : 0;
    const air = low(noise, 520 * throat) * 0.45 + high(noise, (from + (to - from) * part) * throat) * 0.55;
    // Without the limits a sample beyond 16 bits would wrap around to the other sign.
    return Math.max(-32_767, Math.min(32_767, Math.round((air + voiced) * envelope * gain * 32_767)));
  });
}

function resonator(radius: number, sampleRate: number): (input: number, hertz: number) => number {
  let [last, lastButOne] = [0, 0];
  return (input, hertz) => {
    // The output feeds on the two before it. A radius below 1 lets the ringing die away; nearer to
    // 1 it lasts longer and the resonance is narrower.
    const output = input * (1 - radius) + 2 * radius * Math.cos((2 * Math.PI * hertz) / sampleRate) * last - radius ** 2 * lastButOne;
    [last, lastButOne] = [output, last];
    return output;
  };
}
