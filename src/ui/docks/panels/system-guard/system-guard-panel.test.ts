/*
 * Checks the two pure functions of the guard's panel, the line's points and the wording of a
 * verdict, without rendering anything.
 */
import { expect, it } from "vitest";
import { describeVerdict } from "./FlaggedProcessCard.tsx";
import { sparklinePoints } from "./Sparkline.tsx";

// In turn: both ends of the scale, a negative value held at the bottom, a value of 200 that raises
// the top so that 100 lands halfway, and a scale of 0 that stays flat instead of dividing by zero.
it.each<[number[], number, string]>([
  [[0, 100], 100, "0,28 140,2"],
  [[-5, 50, 100], 100, "0,28 70,15 140,2"],
  [[200, 100], 100, "0,2 140,15"],
  [[0, 0], 0, "0,28 140,28"],
])("draws %j of %d", (values, max, points) => expect(sparklinePoints(values, max)).toBe(points));

it("says what the scanners have found", () => {
  const verdict = { ok: true, found: true, malicious: 2, suspicious: 1, harmless: 60 } as const;
  expect([verdict, { ...verdict, found: false }, { ok: false, error: "Offline" } as const].map(describeVerdict)).toEqual([
    "VT: 2 malicious / 1 suspicious / 60 clean", "VT: Hash not seen on VirusTotal", "VT error: Offline",
  ]);
});
