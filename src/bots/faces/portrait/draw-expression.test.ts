/*
 * Checks the drawing of expressions on a made-up portrait, flat skin with two dark squares for
 * eyes, and the moving of face points by a calibration. The shape comes from the usual points, so
 * no face has to be found first. Heights need care: calibration points count from the bottom of
 * the picture, shapes and pixels from the top.
 */
import { expect, it } from "vitest";
import { usualPoints } from "#common/bots/usual-points.ts";
import { drawExpression } from "./draw-expression.ts";
import { calibrationOf, shapeOf, usualShape, type Point } from "./face-shape.ts";

const size = 200;
const shape = usualShape(usualPoints);
/**
 * Turned over with 1 - y, from heights above the bottom to heights below the top.
 */
const [eye, otherEye] = [usualPoints.leftSocket, usualPoints.rightSocket].map(([x, y]): Point => [x, 1 - y]) as [Point, Point];
const mouth: Point = [usualPoints.mouthCenterX, 1 - usualPoints.mouthCenterY];

/** Skin with two dark eyes. */
function portrait() {
  const data = new Uint8ClampedArray(size * size * 4).fill(200);
  for (const [x, y] of [eye, otherEye]) {
    // Squares of five by five pixels. The fill ends after three bytes, so alpha stays as it was.
    for (let dy = -2; dy <= 2; dy++) for (let dx = -2; dx <= 2; dx++) data.fill(10, ((Math.round(y * size) + dy) * size + Math.round(x * size) + dx) * 4, ((Math.round(y * size) + dy) * size + Math.round(x * size) + dx) * 4 + 3);
  }
  return { data, width: size, height: size };
}

const redAt = (data: Uint8ClampedArray, [x, y]: Point) => data[(Math.round(y * size) * size + Math.round(x * size)) * 4];

it("closes the eyes, opens the mouth, and leaves the rest", () => {
  const neutral = portrait();
  // True means skin: skin is 200, an eye 10, and the red of an open mouth lies between 46 and 118.
  // The places are both eyes, a spot three pixels below the mouth's middle, and a far corner that
  // must not change.
  const seen = (frame: Parameters<typeof drawExpression>[2]) => {
    const drawn = drawExpression(neutral, shape, frame);
    return [eye, otherEye, [mouth[0], mouth[1] + 0.015] as Point, [0.05, 0.95] as Point].map((point) => (redAt(drawn, point) ?? 0) > 150);
  };
  expect(seen("neutral")).toEqual([false, false, true, true]);
  expect(seen("blink")).toEqual([true, true, true, true]);
  expect(seen("talking")).toEqual([false, false, false, true]);
});

it("moves what was found in a face to where the owner puts it", () => {
  const found = calibrationOf(shape);
  // The eye goes left and up, the mouth down, as a smaller height is nearer the bottom.
  const moved = { ...found, leftSocket: [found.leftSocket[0] - 0.05, found.leftSocket[1] + 0.02] as Point, mouthCenterY: found.mouthCenterY - 0.1 };
  const now = shapeOf({ neutral: "", _shape: shape, calibration: moved });
  expect(now && calibrationOf(now).leftSocket[0]).toBeCloseTo(moved.leftSocket[0]);
  expect(now && calibrationOf(now).leftSocket[1]).toBeCloseTo(moved.leftSocket[1]);
  expect(now && calibrationOf(now).mouthCenterY).toBeCloseTo(moved.mouthCenterY);
  // Moving one eye must leave the other exactly as it was.
  expect(now?.eyes[1]).toEqual(shape.eyes[1]);
});
