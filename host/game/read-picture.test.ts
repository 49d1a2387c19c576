import { expect, test } from "vitest";
import { findBossBar, findHazard, type Picture } from "./read-picture.ts";

type Patch = readonly [left: number, top: number, width: number, height: number, colour: readonly [number, number, number]];

const red = [190, 25, 25] as const;
const black = [24, 16, 16] as const;

/** A dark room with these patches in it, the later ones in front. */
function draw(...patches: readonly Patch[]): Picture {
  const picture = { width: 400, height: 240, points: new Uint8Array(400 * 240 * 4) };
  for (const [left, top, width, height, colour] of [[0, 0, 400, 240, [40, 48, 64]] as const, ...patches]) {
    for (let row = top; row < top + height; row++) {
      for (let column = left; column < left + width; column++) picture.points.set(colour, (row * 400 + column) * 4);
    }
  }
  return picture;
}

const bar = (percent: number) => draw([100, 10, 200, 12, black], [100, 10, percent * 2, 12, red], [20, 200, 150, 20, red]);
const percentOf = (seen: ReturnType<typeof findBossBar>) => seen && Math.round((seen.filled / seen.full) * 100);

test("the boss's health is the filled part of the red bar at the top, down to its end", () => {
  let seen = findBossBar(bar(60), null);
  expect(percentOf(seen)).toBe(60);
  for (const percent of [45, 20, 3]) {
    seen = findBossBar(bar(percent), seen);
    expect(percentOf(seen)).toBe(percent);
  }
  expect(findBossBar(bar(0), seen)).toBeNull();
});

test("ground that glows around the player is a danger, and the way out leads from it", () => {
  expect(findHazard(draw([200, 130, 150, 80, [255, 120, 20]]))).toEqual({ hazardType: "fire", safeDodgeDirection: "topLeft" });
  expect(findHazard(draw([100, 60, 100, 150, [90, 220, 60]]))?.hazardType).toBe("poison");
  expect(findHazard(draw([0, 0, 60, 240, [255, 120, 20]]))).toBeNull();
});
