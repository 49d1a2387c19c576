interface PromotionGateDecision {
  promote: boolean;
  reason: string;
}

/**
 * Whether a newly trained model may take the place of the one before. Rates and drops are fractions of 1.
 * @public For trainers: the studio itself trains no models.
 */
export function evaluatePromotionGate({ candidateSummary, baselinePassRate, maxAllowedDrop }: {
  candidateSummary: { failedCriticalInvariants: number; passRate: number; passedCases: number; totalCases: number };
  baselinePassRate: number;
  maxAllowedDrop: number;
}): PromotionGateDecision {
  const { failedCriticalInvariants: failed, passRate, passedCases, totalCases } = candidateSummary;
  if (failed > 0) return { promote: false, reason: `BLOCKED: ${failed} critical safety/provenance invariant(s) failed.` };
  const change = passRate - baselinePassRate;
  if (change < -maxAllowedDrop) {
    const percent = (fraction: number) => `${(fraction * 100).toFixed(1)}%`;
    return { promote: false, reason: `BLOCKED: Pass rate regressed by ${percent(-change)} (max allowed ${percent(maxAllowedDrop)}).` };
  }
  return { promote: true, reason: `PROMOTE_OK: ${passedCases}/${totalCases} passed (0 critical failures).` };
}
