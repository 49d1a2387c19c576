/*
 * Goes over the samples once, adding a share of a smoothed copy and of noise that follows the
 * signal, then fades both ends and bends peaks with tanh, which keeps results within -1 and 1.
 */
import type { EmotionStyle } from "./emotion-style.ts";

const fewestSamples = 128;
const longestFade = 240;

/** Warmth, breath and soft ends, in place. */
export function applyWarmthFilter(samples: Float32Array, { warmthTilt, breathinessMix }: Pick<EmotionStyle, "warmthTilt" | "breathinessMix">): void {
  const count = samples.length;
  if (count < fewestSamples) return;
  // 2400 samples fade over 96, and from 6000 on it stays at 240. The shortest input let through,
  // 128, gives 5, so nothing is divided by zero below.
  const fade = Math.min(longestFade, Math.floor(0.04 * count));
  let low = 0;
  let previous = 0;
  for (const [index, sample] of samples.entries()) {
    low += 0.18 * (sample - low);
    // The noise comes from position and sample, not from a random source, so equal input gives
    // equal output.
    const noise = Math.sin(12.9898 * index + 78.233 * sample) * 0.45 * (sample - previous);
    previous = sample;
    const shaped = sample + warmthTilt * low + breathinessMix * Math.min(1, 3.5 * Math.abs(sample)) * noise;
    const loudness = Math.min(1, index / fade, (count - index) / fade);
    samples[index] = Math.tanh(1.04 * shaped * loudness);
  }
}
