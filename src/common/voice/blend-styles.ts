import type { EmotionStyle } from "./emotion-style.ts";

/** A voice's row for one length of text: its sound in the first half, its melody in the second. */
export const styleSize = 256;
const melodyStart = 128;
const pitchEnd = 192;

/** What a voice of the studio's own mixes into its base, with the weights for sound and melody. */
export interface StyleAdmixture {
  style: Float32Array;
  timbreWeight: number;
  prosodyWeight: number;
}

export function blendStyles(base: Float32Array, admixture: StyleAdmixture | undefined, helper: Float32Array | undefined, emotion: EmotionStyle): Float32Array {
  return base.map((baseValue, index) => {
    const isTimbre = index < melodyStart;
    const mix = (from: number, to: number | undefined, weight: number) => (to === undefined ? from : (1 - weight) * from + weight * to);
    const own = mix(baseValue, admixture?.style[index], (isTimbre ? admixture?.timbreWeight : admixture?.prosodyWeight) ?? 0);
    const coloured = mix(own, helper?.[index], isTimbre ? emotion.timbreWeight : emotion.prosodyWeight);
    return isTimbre || index >= pitchEnd ? coloured : coloured * (0.85 + 0.15 * emotion.pitchContourScale);
  });
}
