/*
 * Checks the ring layout of the map by turning the ball step by step and comparing the cards'
 * places pair by pair.
 */
import { expect, it } from "vitest";
import { spherePointForIndex } from "#workbench/atlas/sphere-point.ts";
import { cardSpot, layOutMap } from "./map-projection.ts";

it.each([
  [4, 360], [6, 416], [8, 546], [8, 1200],
])("shows %i sections in %i pixels so that no card hides another, however the ball is turned", (count, width) => {
  const layout = layOutMap(count, { width, height: 560 });
  expect(layout.isRing).toBe(true);
  // Steps of 0.1 radian cover a full turn, about 6.28.
  for (let turn = 0; turn < 6.3; turn += 0.1) {
    const spots = Array.from({ length: count }, (_, index) => cardSpot(spherePointForIndex(index, count), turn, layout));
    // Two cards clash only if they are near in both directions; overlapping by a tenth is allowed.
    const hidden = spots.flatMap((one, index) => spots.slice(index + 1).filter((other) =>
      Math.abs(one.x - other.x) < 0.9 * layout.card.width && Math.abs(one.y - other.y) < 0.9 * layout.card.height));
    expect(hidden).toEqual([]);
  }
});
