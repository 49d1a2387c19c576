/**
 * Works out what an item is worth as one damage figure, and compares two items by it. realDps
 * multiplies the stats together; compareGear runs it on both items, turns the difference into a
 * verdict and a score, and words the result for speech and display. Nothing is stored, so the same
 * stats give the same answer. Percentages are whole numbers: 52 stands for 52%.
 */
export interface GearStats {
  itemName: string;
  weaponDps: number;
  attacksPerSecond: number;
  mainStat: number;
  additiveDamagePct: number;
  multiplicativeAspectPct: number;
  critChancePct: number;
  critDamagePct: number;
  vulnerableDamagePct: number;
  coreSkillRanks: number;
  greaterAffixCount: number;
}

export interface GearSwapResult {
  oldRealDps: number;
  newRealDps: number;
  /**
   * Rounded to one decimal, and negative when the candidate is worse.
   */
  dpsChangePercent: number;
  verdict: "UPGRADE" | "DOWNGRADE" | "SIDEGRADE";
  /** From 0 to 100. */
  bisMatchScore: number;
  spokenSummary: string;
  bucketBreakdown: readonly string[];
  craftingAdvice: string;
}

const oneDecimal = (value: number) => Math.round(value * 10) / 10;
const atLeastNothing = (value: number) => Math.max(0, value);

/** Which of two items to wear, by what each does in all. */
export function compareGear(current: GearStats, candidate: GearStats): GearSwapResult {
  const [oldRealDps, newRealDps] = [realDps(current), realDps(candidate)];
  // The division is sound because realDps has lower limits on its factors and doesn't come out as
  // 0. Example: (934,416 - 620,303) / 620,303 gives 50.6.
  const dpsChangePercent = oneDecimal(((newRealDps - oldRealDps) / oldRealDps) * 100);
  // Judged on the rounded figure, so a gain of 1.46% already counts as 1.5 and as an upgrade.
  const verdict = dpsChangePercent >= 1.5 ? "UPGRADE" : dpsChangePercent <= -1.5 ? "DOWNGRADE" : "SIDEGRADE";
  const hasRanks = candidate.coreSkillRanks > 0;
  // Looks at the candidate alone, not at what is worn. Two greater affixes, some skill ranks and a
  // 40% aspect make 62 + 22 + 12 + 8 = 104, which is then cut to 100.
  const score = 62 + 11 * candidate.greaterAffixCount + (hasRanks ? 12 : 0) + (candidate.multiplicativeAspectPct >= 35 ? 8 : 0);
  const bisMatchScore = Math.min(100, Math.round(score));
  // The ranks' share of the change by itself: from 2 to 4 ranks is 1.44 / 1.22, or 18.0% more.
  const rankChange = ((1 + 0.11 * candidate.coreSkillRanks) / (1 + 0.11 * current.coreSkillRanks)) * 100 - 100;
  const summaries = {
    UPGRADE: `Equip ${candidate.itemName}! It gives you a +${dpsChangePercent}% real multiplicative DPS increase and scores ${bisMatchScore}% Best-in-Slot for your build.`,
    DOWNGRADE: `Keep your current ${current.itemName}. Swapping to ${candidate.itemName} would drop your real DPS by ${Math.abs(dpsChangePercent)}%.`,
    SIDEGRADE: `${candidate.itemName} is a sidegrade (${dpsChangePercent}% difference), but has ${candidate.greaterAffixCount} Greater Affixes if you Masterwork it.`,
  };
  return {
    oldRealDps, newRealDps, dpsChangePercent, verdict, bisMatchScore,
    spokenSummary: summaries[verdict],
    bucketBreakdown: [
      `Multiplicative Skill Ranks: +${candidate.coreSkillRanks} Ranks (${rankChange.toFixed(1)}%[x] bucket change)`,
      `Multiplicative [x] Aspect: ${candidate.multiplicativeAspectPct}%[x] vs ${current.multiplicativeAspectPct}%[x]`,
      `Attack Speed Frame Scaling: ${candidate.attacksPerSecond.toFixed(2)} APS vs ${current.attacksPerSecond.toFixed(2)} APS`,
      `Additive [+] Bucket Dilution: +${candidate.additiveDamagePct}% vs +${current.additiveDamagePct}%`,
    ],
    craftingAdvice: candidate.coreSkillRanks === 0
      ? "Occultist Enchant Advice: Reroll the weakest additive stat into +Ranks to Core/Mastery Skills, then Masterwork to 12/12 targeting Attack Speed or Skill Ranks."
      : "Masterworking Target: Hit the 4/12, 8/12, and 12/12 (+25%) Masterwork crits on your +Skill Ranks or Greater Affix (*) for maximum multiplicative scaling.",
  };
}

/** A stat that wasn't entered counts as that of a usual item. */
export function realDps(item: Partial<GearStats>): number {
  // The limits apply after the default: 300 becomes 100%, 2 becomes 5%, but 0 is taken as not
  // entered and becomes 45%.
  const critChance = Math.min(1, Math.max(0.05, (item.critChancePct || 45) / 100));
  // Each bracket is a factor of its own, while additive damage is one sum within its bracket. An
  // empty item gives 4200 × 1.2 × 2.8 × 1 × 9.5 × 1.35 × 1.405 × 1.5 × 1, rounded to 381,429.
  return Math.round(
    Math.max(100, item.weaponDps || 4200)
      * Math.max(0.5, item.attacksPerSecond || 1.2)
      * (1 + atLeastNothing(item.mainStat || 1800) / 1000)
      * (1 + 0.11 * atLeastNothing(item.coreSkillRanks || 0))
      * (1 + atLeastNothing(item.additiveDamagePct || 850) / 100)
      * (1 + atLeastNothing(item.multiplicativeAspectPct || 35) / 100)
      * (1 + critChance * (0.5 + atLeastNothing(item.critDamagePct || 400) / 1000))
      * (1.2 + atLeastNothing(item.vulnerableDamagePct || 300) / 1000)
      * (1 + 0.045 * atLeastNothing(item.greaterAffixCount || 0)),
  );
}
