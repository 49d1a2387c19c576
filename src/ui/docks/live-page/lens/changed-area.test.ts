/*
 * Checks on a tiny grid which box areaAround draws around the cells that differ.
 */
import { expect, test } from "vitest";
import { areaAround } from "./changed-area.ts";

/**
 * Twelve cells in rows of four; each number is 10 unless its cell is named.
 */
const picture = (light: Record<number, number> = {}) => Array.from({ length: 4 * 12 }, (_, index) => light[Math.floor(index / 4)] ?? 10);

// Cells 2 and 9 lie at (2, 0) and (1, 2), so one box spans both.
test.each([
  ["nothing", {}, null],
  ["a smoothed edge", { 5: 30 }, null],
  ["one place", { 5: 200 }, { x: 1, y: 1, width: 1, height: 1 }],
  ["two places", { 2: 200, 9: 200 }, { x: 1, y: 0, width: 2, height: 3 }],
])("finds what has changed in a page: %s", (_, light, area) => {
  expect(areaAround(picture(), picture(light), 4)).toEqual(area);
});
