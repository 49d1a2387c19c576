/*
 * Checks which tiles of 32 pixels are reported as changed, and that neighbours in a row are
 * joined.
 */
import { expect, test } from "vitest";
import { MovingParts } from "./moving-parts.ts";

test("tells what has changed since a picture, in parts", () => {
  const width = 70;
  const picture = (...changed: [x: number, y: number][]) => {
    const pixels = new Uint32Array(width * 40);
    for (const [x, y] of changed) pixels[y * width + x] = 1;
    return pixels;
  };
  const parts = new MovingParts();
  const placesSince = (time: number) => parts.changedSince(time).map((part) => [part.x, part.y, part.width]);
  parts.read(picture(), width, 1);
  // 70 by 40 pixels take three columns and two rows; the last tiles reach past the edge.
  expect(placesSince(0)).toEqual([[0, 0, 96], [0, 32, 96]]);
  parts.read(picture([31, 0], [32, 31], [69, 39]), width, 2);
  expect(placesSince(1)).toEqual([[0, 0, 64], [64, 32, 32]]);
  // The pixel at 69, 39 returns to 0, which is a change too.
  parts.read(picture([31, 0], [32, 31]), width, 3);
  expect(placesSince(2)).toEqual([[64, 32, 32]]);
  expect(placesSince(1)).toEqual([[0, 0, 64], [64, 32, 32]]);
});
