/*
 * Exercises the voice envelope, the coalesce step and the particle layout as plain functions,
 * without a canvas or a renderer. Time is passed in as numbers, so nothing has to wait. The
 * envelope keeps state between calls, which makes the order of calls in its test matter.
 */
import { expect, it } from "vitest";
import { createAudioEnvelope } from "./audio-envelope.ts";
import { stepNebulaCoalesce } from "./nebula-coalesce.ts";
import { buildNebulaParticleLayout } from "./nebula-layout.ts";

it("follows a voice, and comes to rest after it", () => {
  const follow = createAudioEnvelope();
  const loud = { active: true, rms: 1, mouthOpenY: Number.NaN, mouthFormX: 0, pitchAccent: 0 };
  expect(follow(false, loud, 0)).toMatchObject({ rms: 0, spineDrive: 0, active: false });
  expect(follow(true, loud, 0.1).active).toBe(true);
  // Sixty steps without a voice frame let the smoothed values run down before they are compared
  // with exactly 0.
  for (let count = 0; count < 60; count += 1) follow(true, null, 0);
  expect(follow(true, null, 0)).toMatchObject({ rms: 0, spineDrive: 0, low: 0, mid: 0, high: 0, active: false });
});

it.each([
  { isBotAudioActive: true, msSinceLastSpeech: 0, currentCoalesce: 0.5, dtSec: 0.016, next: 0.564, phase: "coalescing" },
  { isBotAudioActive: true, msSinceLastSpeech: 0, currentCoalesce: 0.7, dtSec: 0.016, next: 0.738, phase: "speaking" },
  { isBotAudioActive: false, msSinceLastSpeech: 1000, currentCoalesce: 1, dtSec: 5, next: 0.94, phase: "lingering" },
  { isBotAudioActive: false, msSinceLastSpeech: 1000, currentCoalesce: 0.05, dtSec: 0.016, next: 0.049, phase: "lingering" },
  { isBotAudioActive: false, msSinceLastSpeech: 3000, currentCoalesce: 0.5, dtSec: 0.1, next: 0.418, phase: "dissolving" },
  { isBotAudioActive: false, msSinceLastSpeech: 3000, currentCoalesce: 0.04, dtSec: 0.1, next: 0.033, phase: "pure_nebula" },
])("is $phase at $next", ({ next, phase, ...step }) => {
  const { nextCoalesce, phase: reached } = stepNebulaCoalesce(step);
  // Two digits mean a tolerance of 0.005, so 0.033 also accepts 0.030.
  expect([nextCoalesce, reached]).toEqual([expect.closeTo(next, 2), phase]);
});

it("has the same face on every run, above its shoulders", () => {
  const { facePos, nebulaPos, colors } = buildNebulaParticleLayout(1000);
  expect(buildNebulaParticleLayout(1000)).toEqual({ facePos, nebulaPos, colors });
  // Every third number from 1 on is a height. A missing one becomes NaN, which makes both
  // comparisons fail.
  const heights = Array.from({ length: 1000 }, (_, index) => facePos[3 * index + 1] ?? Number.NaN);
  // Shoulders start at particle 700 and reach -0.66 at most: -0.78 plus a wave of 0.12.
  expect(Math.max(...heights.slice(700))).toBeLessThan(-0.6);
  expect(Math.max(...heights.slice(0, 700))).toBeGreaterThan(0.8);
  expect([...facePos, ...nebulaPos, ...colors].every(Number.isFinite)).toBe(true);
});
