interface VisualRiskFactor {
  code: string;
  label: string;
  detected: boolean;
  /** The surcharge. */
  multiplierPct: number;
  notes: string;
}

/** Words that a description may hold, also inside longer ones. */
const risks: readonly (Omit<VisualRiskFactor, "detected"> & { words: RegExp })[] = [
  {
    code: "overhead_power_lines", label: "Overhead Power / Utility Drop Proximity", multiplierPct: 22,
    words: /power\s*line|utility|wire|transformer|drop\s*line|service\s*drop|electrical/i,
    notes: "Requires insulated rigging, spotter, and slow-lower line clearance.",
  },
  {
    code: "roof_or_structure_proximity", label: "Roof / Structure / Fence Overhang", multiplierPct: 18,
    words: /roof|house|garage|shed|fence|deck|patio|greenhouse|overhang|pool\s*cage/i,
    notes: "Zero-drop rigging over structure; requires rope-lowering every limb.",
  },
  {
    code: "tight_gate_access", label: 'Tight Gate (<36") / Manual Backyard Carry Access', multiplierPct: 15,
    words: /tight\s*gate|narrow|backyard|no\s*truck|no\s*bucket|manual\s*climb|walk\s*in|36\s*inch/i,
    notes: "No bucket truck or loader access; manual climbing and hand/dolly haul-out.",
  },
  {
    code: "steep_slope_terrain", label: "Steep Grade / Soft or Unstable Terrain", multiplierPct: 12,
    words: /steep|slope|hill|retaining\s*wall|creek|ravine|mud|soft\s*ground/i,
    notes: "Additional stabilization mats and slope safety harness time.",
  },
  {
    code: "heavy_haul_off_disposal", label: "Heavy Wood / Storm Debris Haul-Off & Dump Fee", multiplierPct: 10,
    words: /haul|debris|dump|chip|stump|trunk|fallen|storm|cleanup|clean\s*up/i,
    notes: "Includes chipper/dump trailer load-out and commercial green-waste tipping fees.",
  },
];
const highestSurcharge = 0.75;

/**
 * What makes the work on a site dearer: all that its description names, for what is to be spared is near. Only what somebody has
 * said isn't there at all costs nothing.
 */
export function evaluateVisualRiskFactors(description = "", absent = ""): { factors: VisualRiskFactor[]; combinedMultiplier: number } {
  const isThere = ([words]: RegExpMatchArray) => !absent.toLowerCase().includes(words.toLowerCase());
  const factors = risks.map(({ words, ...factor }) => ({ ...factor, detected: [...description.matchAll(new RegExp(words, "gi"))].some(isThere) }));
  const surcharge = factors.reduce((sum, { detected, multiplierPct }) => sum + (detected ? multiplierPct : 0), 0) / 100;
  return { factors, combinedMultiplier: toHundredths(1 + Math.min(highestSurcharge, surcharge)) };
}

const highCost = /^(?:90|91|92|94|95|98|10|02)|san francisco|seattle|new york|boston|los angeles|austin|denver|miami/;
const growing = /^(?:75|77|78|30|33|80|85)|dallas|houston|atlanta|phoenix|charlotte|nashville/;

/** What work costs where the site is, against the country's average. */
export function computeRegionalMultiplier(zipOrCity = "", customMultiplier?: number): { multiplier: number; note: string } {
  if (customMultiplier !== undefined && customMultiplier >= 0.6 && customMultiplier <= 2.5) {
    const multiplier = toHundredths(customMultiplier);
    return { multiplier, note: `Custom Regional Rate Multiplier (${multiplier.toFixed(2)}x)` };
  }
  const place = zipOrCity.trim().toLowerCase();
  if (!place) return { multiplier: 1, note: "Standard National Trade Baseline (1.00x)" };
  if (highCost.test(place)) return { multiplier: 1.25, note: `High-Cost Metro Trade Calibration (${zipOrCity} • 1.25x)` };
  if (growing.test(place)) return { multiplier: 1.1, note: `Growth Metro Trade Calibration (${zipOrCity} • 1.10x)` };
  return { multiplier: 1, note: `Regional Market Calibration (${zipOrCity} • 1.00x)` };
}

function toHundredths(number: number): number {
  return Math.round(number * 100) / 100;
}

/** A house number at the front would count as a ZIP code: of "1024 Elm St, Omaha, NE 68102", it is "68102 Omaha, NE". */
function placeOf(location = ""): string {
  const { number = "", rest = "" } = /^\s*(?<number>\d{1,5})[a-z]?\s+(?<rest>\p{L}.*)$/iu.exec(location)?.groups ?? {};
  const { town = "", zip = "" } = /^(?:[^,]*,)?\s*(?<town>.*?)[\s,]*(?<!\d)(?<zip>\d{5})(?:-\d{4})?\s*$/.exec(rest)?.groups ?? {};
  if (zip) return `${zip} ${town}`.trim();
  return number.length < 5 && rest ? rest : location;
}

interface JobsiteWork {
  description: string;
  /** Of what the description names, that which isn't at the site. */
  absent?: string | undefined;
  /** What the work costs on an easy site, without which nothing can be quoted. */
  basePriceUsd: number;
  /** The sign of the money in which that was named. */
  currency?: string | undefined;
  /** How that was worked out, where nobody has named it. */
  basedOn?: string | undefined;
  zipOrCity?: string | undefined;
  regionalMultiplier?: number | undefined;
}

/** A price for the owner to look at. Nothing is sent. */
export function stageJobsiteQuote({ description, absent, basePriceUsd, currency = "$", basedOn, zipOrCity, regionalMultiplier }: JobsiteWork): { totalUsd: number; summary: string } {
  const { factors, combinedMultiplier } = evaluateVisualRiskFactors(description, absent);
  const charged = factors.filter(({ detected }) => detected);
  const region = computeRegionalMultiplier(placeOf(zipOrCity), regionalMultiplier);
  const totalUsd = toHundredths(basePriceUsd * combinedMultiplier * region.multiplier);
  return {
    totalUsd,
    summary: [
      `=== JOBSITE QUOTE (staged, not sent): ${currency}${totalUsd.toFixed(2)} ===`,
      `• Base price: ${currency}${basePriceUsd.toFixed(2)}${basedOn ? ` (${basedOn})` : ""}`,
      ...charged.map(({ label, multiplierPct, notes }) => `• ${label}: +${multiplierPct}%. ${notes}`),
      `• Site: ${combinedMultiplier.toFixed(2)}x`,
      `• ${region.note}`,
      ...(absent !== undefined && charged.length > 0 ? ['Each surcharge is for something that the description names. If that isn\'t at the site at all, work the quote out again with it in "absent".'] : []),
    ].join("\n"),
  };
}
