/*
 * Checks the arithmetic behind a small face with plain numbers: where a dragged landmark lands,
 * how far a picture is enlarged and shifted, which picture stands in for another, and how voice
 * levels become mouth pictures.
 */
import { expect, it } from "vitest";
import { builtInFace } from "#bots/faces/face-choice.ts";
import { usualPoints } from "#common/bots/usual-points.ts";
import { closeUp, moveLandmark, pictureOf } from "./face-points.ts";
import { frameOfMouth, mouthOpenScale } from "./mouth.ts";

it("moves the landmark that is dragged and no other, and never to the edge", () => {
  // A drag counts from the top, a calibration from the bottom: 0.95 becomes 0.05, and both shares
  // are then held at 0.12.
  expect(moveLandmark({ ...usualPoints, gazeConfidenceLow: true }, "leftEye", 0.05, 0.95)).toEqual({
    ...usualPoints, leftSocket: [0.12, 0.12], leftIris: [0.12, 0.12], gazeConfidenceLow: false,
  });
  expect(moveLandmark(usualPoints, "nose", 0.3, 0.4)).toEqual({ ...usualPoints, noseBridgeY: 0.6, gazeConfidenceLow: false });
  expect(moveLandmark(usualPoints, "mouth", 0.3, 0.6)).toMatchObject({ mouthCenterX: 0.3, mouthCenterY: 0.4 });
});

it("moves closer to a small face in the corner without showing what lies beside the picture", () => {
  const calibration = { ...usualPoints, leftSocket: [0.1, 0.9], rightSocket: [0.2, 0.9], mouthCenterX: 0.15, mouthCenterY: 0.8 } as typeof usualPoints;
  // Eyes 0.1 apart ask for 3.4 times the size, but 2.4 is the most. That leaves (2.4 - 1) / 2 =
  // 70% to shift before the picture's edge would show.
  expect(closeUp({ neutral: "p", calibration })).toBe("translate(70%, 70%) scale(2.400)");
  expect(closeUp(builtInFace("vyra_orb"))).toBe("translate(0%, 0%) scale(1.000)");
});

it("shows the nearest picture where a face hasn't all of them", () => {
  expect(["talking", "blink"].map((frame) => pictureOf({ neutral: "n", talk_small: "t" }, frame as "blink"))).toEqual(["t", "n"]);
});

it("opens the mouth with the voice, and breathes without one", () => {
  const times = Array.from({ length: 100 }, (_, index) => index / 10);
  // Form and accent are 1 here, yet have no effect at level 0.
  const quiet = times.map((time) => mouthOpenScale(0, 1, 1, time, 0.5));
  expect(Math.min(...quiet)).toBeGreaterThanOrEqual(0.26);
  expect(Math.max(...quiet)).toBeLessThanOrEqual(0.34);
  expect(Math.max(...times.map((time) => mouthOpenScale(1, 1, 1, time, 0.5)))).toBe(1.74);
  expect([quiet[0], 0.7, 1.74].map((scale = 0) => frameOfMouth(scale))).toEqual(["neutral", "talk_small", "talking"]);
});
