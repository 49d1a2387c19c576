/*
 * Checks that hit-testing and projection undo each other on a turned orb, and how depth changes
 * the scale.
 */
import { expect, it } from "vitest";
import { orbRayHit, projectOrbPoint, type OrbView } from "./orb-geometry.ts";

const view: OrbView = { spinAngle: 0.7, camTiltX: -0.4, camRollZ: 0.3, cx: 100, cy: 80, spherePxR: 50 };

it("finds the point of the turned orb that stands under a point of the screen", () => {
  const { hit, lx, ly, lz } = orbRayHit({ ...view, sx: 120, sy: 60 });
  expect(hit).toBe(true);
  const { sx, sy, wz } = projectOrbPoint(lx, ly, lz, view);
  expect([sx, sy]).toEqual([expect.closeTo(120), expect.closeTo(60)]);
  expect(wz).toBeGreaterThan(0);
  // 100 pixels from the centre is well outside a radius of 50.
  expect(orbRayHit({ ...view, sx: 200, sy: 80 })).toMatchObject({ hit: false, lz: 1 });
});

it("makes near points larger, and none endlessly large", () => {
  const straight = { ...view, spinAngle: 0, camTiltX: 0, camRollZ: 0 };
  expect(projectOrbPoint(0, 0, 1, straight)).toEqual({ sx: 100, sy: 80, wz: 1, scale: expect.closeTo(3.6 / 2.6 / 0.97) });
  // Only 0.1 remains to the camera; the projection raises that to 0.4, which caps the scale at
  // about 9.28.
  expect(projectOrbPoint(0, 0, 3.5, straight).scale).toBeCloseTo(3.6 / 0.4 / 0.97);
});
