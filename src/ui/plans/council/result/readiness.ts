/*
 * Turns a run's verdict and optional score into a tone, with the score rounded and held between 0
 * and 100.
 */
import type { CouncilRun } from "#plans/council/council-types.ts";
import type { Tone } from "../../../kit/tone.ts";

const verdictTones: Record<CouncilRun["verdict"], Tone> = { APPROVED: "done", WARNINGS: "waiting", CRITICAL: "failed" };

/** Without a score, the verdict decides alone. */
export function readinessOf({ verdict, readinessScore }: Pick<CouncilRun, "verdict" | "readinessScore">): { score?: number; tone: Tone } {
  if (readinessScore === undefined) return { tone: verdictTones[verdict] };
  const score = Math.min(100, Math.max(0, Math.round(readinessScore)));
  // With WARNINGS, 79.6 rounds to 80 and is done, 50 waits and 49 has failed.
  if (verdict === "APPROVED" || score >= 80) return { score, tone: "done" };
  return { score, tone: verdict === "CRITICAL" || score < 50 ? "failed" : "waiting" };
}
