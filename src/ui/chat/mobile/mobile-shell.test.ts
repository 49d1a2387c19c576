/*
 * Checks the plain functions behind the phone's shell against tables of input and expected result,
 * without rendering a component: host label, load line, ring and roster entry.
 */
import { expect, it } from "vitest";
import { describeHost, describeLoad } from "./host-status.ts";
import { ringOf } from "./ring-geometry.ts";
import { rosterEntryOf } from "#bots/manager/roster-progress.ts";

// The last row has all three facts true, which shows that a lost host outranks the others.
it.each([
  [{ isLost: false, hasHeartbeat: true, isOnline: false }, "Home GPU Online"],
  [{ isLost: false, hasHeartbeat: false, isOnline: true }, "Cloud / Tunnel Ready"],
  [{ isLost: false, hasHeartbeat: false, isOnline: false }, "Offline Local Mode"],
  [{ isLost: true, hasHeartbeat: true, isOnline: true }, "Studio Stopped"],
])("%j: %s", (facts, label) => {
  expect(describeHost(facts).label).toBe(label);
});

// Readings are rounded, 40.6 to 41 and 12.4 to 12. A reading of 0 is shown; the dash means that
// there is none.
it.each([
  [{ cpuPct: 12.4, vramUsedPct: 40.6, gpuTempC: 61.2 }, "61°C · CPU 12% · VRAM 41%"],
  [{ cpuPct: 0 }, "CPU 0%"],
  [null, "CPU —"],
])("the load %j reads %j", (sample, line) => {
  expect(describeLoad(sample)).toBe(line);
});

// 150 is cut to 100, so nothing stays open; NaN and undefined count as 0.
it.each([
  [150, 0],
  [50, 0.5],
  [Number.NaN, 1],
  [undefined, 1],
])("a ring at %s percent leaves %s of itself open", (percent, open) => {
  // 88 less a stroke of 6 on both sides is 76, hence a radius of 38.
  const { radius, length, offset } = ringOf(88, percent);
  expect(radius).toBe(38);
  expect(offset / length).toBeCloseTo(open);
});

// One step done of three gives 33. With no steps at all, being active decides between 100 and 0.
it.each([
  [["done", "in_progress", "pending"], false, { percent: 33, step: "Step 1", isWorking: true }],
  [["done", "done"], true, { percent: 100, isWorking: false }],
  [[], true, { percent: 100, isWorking: false }],
  [[], false, { percent: 0, isWorking: false }],
] as const)("a bot with the steps %j, active: %s", (statuses, isActive, entry) => {
  const steps = statuses.map((status, index) => ({ id: `${index}`, step: `Step ${index}`, verification: "", status }));
  expect(rosterEntryOf(steps, isActive)).toMatchObject(entry);
});
