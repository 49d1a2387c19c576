import { expect, test } from "vitest";
import { compareGear, realDps, type GearStats } from "./gear-swap.ts";

const worn: GearStats = {
  itemName: "Current Equipped Gloves (1GA)", weaponDps: 4450, attacksPerSecond: 1.25, mainStat: 1850, additiveDamagePct: 920, multiplicativeAspectPct: 32,
  critChancePct: 52, critDamagePct: 480, vulnerableDamagePct: 310, coreSkillRanks: 2, greaterAffixCount: 1,
};
const found: GearStats = {
  itemName: "New Ancestral Gloves (2GA *)", weaponDps: 4450, attacksPerSecond: 1.38, mainStat: 1940, additiveDamagePct: 880, multiplicativeAspectPct: 40,
  critChancePct: 58, critDamagePct: 520, vulnerableDamagePct: 310, coreSkillRanks: 4, greaterAffixCount: 2,
};

test("an item is worth what all its stats do together", () => {
  const better = compareGear(worn, found);
  expect(better).toMatchObject({ oldRealDps: 620_303, newRealDps: 934_416, dpsChangePercent: 50.6, verdict: "UPGRADE", bisMatchScore: 100 });
  expect(better.bucketBreakdown[0]).toContain("18.0%[x]");
  expect(compareGear(found, worn).verdict).toBe("DOWNGRADE");
  // 4512 against 4450 weapon damage is 1.4% more, just short of the 1.5% for an upgrade.
  expect(compareGear(worn, { ...worn, weaponDps: 4512 }).verdict).toBe("SIDEGRADE");
});

test("stats that weren't entered are those of a usual item", () => {
  expect(realDps({})).toBe(381_429);
  // Zero counts as not entered, so it gives the usual 45% and not the lower limit of 5%.
  expect(realDps({ critChancePct: 0 })).toBe(realDps({}));
  expect(realDps({ critChancePct: 300 })).toBe(realDps({ critChancePct: 100 }));
});
