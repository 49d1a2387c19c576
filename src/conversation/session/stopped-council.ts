import type { CouncilLeg, CouncilRun } from "#plans/council/council-types.ts";

const endings = new Set<CouncilLeg["status"]>(["done", "error", "skipped"]);

/** A council that was stopped, or whose window closed. What its reviewers have said by then stays. */
export function stoppedCouncil(run: CouncilRun): CouncilRun {
  if (run.status !== "running") return run;
  const legs = run.legs.map((leg) => (endings.has(leg.status) ? leg : { ...leg, status: "cancelled", error: "Cancelled" } as const));
  return { ...run, status: "cancelled", legs };
}
