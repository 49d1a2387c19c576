/*
 * Squeezes and stretches one second of a synthetic vowel and compares the result with the
 * original: its length, its upward zero crossings per second, which stand for the pitch, and its
 * steepest step between neighbouring samples, which a bad join would raise.
 */
import { expect, it } from "vitest";
import { changePace } from "./change-pace.ts";

const sampleRate = 24_000;
/** A vowel whose pitch falls, as at the end of a sentence. */
const vowel = Float32Array.from({ length: sampleRate }, (_, index) => {
  // The slope of the phase is the pitch: 180 - 50t hertz, falling from 180 to 130.
  const phase = 2 * Math.PI * (180 * (index / sampleRate) - 25 * (index / sampleRate) ** 2);
  return 0.4 * Math.sin(phase) + 0.2 * Math.sin(2 * phase);
});

const steepest = (sound: Float32Array) => Math.max(...sound.subarray(1).map((sample, index) => Math.abs(sample - (sound[index] ?? 0))));
const risesPerSecond = (sound: Float32Array) => (sound.filter((sample, index) => index > 0 && (sound[index - 1] ?? 0) < 0 && sample >= 0).length * sampleRate) / sound.length;

it.each([0.5, 0.8, 1.25, 2])("makes speech last 1/%d as long, with the same pitch and without clicks", (pace) => {
  const paced = changePace(vowel, sampleRate, pace);
  expect(paced).toHaveLength(sampleRate / pace);
  expect(risesPerSecond(paced) / risesPerSecond(vowel)).toBeCloseTo(1, 1);
  expect(steepest(paced)).toBeLessThan(1.3 * steepest(vowel));
});
