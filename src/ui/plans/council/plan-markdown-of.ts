/*
 * Gets the markdown a reviewer should read, from the newest revision if there is one and otherwise
 * from title and bullets.
 */
import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";

/** A whole plan, or its entry in a list. */
export type ReviewablePlan = Pick<PlanArtifact, "planId" | "companyEntityId" | "title" | "topBullets"> & Partial<Pick<PlanArtifact, "revisions">>;

export async function planMarkdownOf({ revisions, planId, companyEntityId, title, topBullets }: ReviewablePlan): Promise<string> {
  // An empty revisions array still counts as known, so it skips the fetch and leads to the
  // fallback.
  const known = revisions ?? (await fetchPlanArtifact(planId, companyEntityId))?.revisions;
  return known?.at(-1)?.markdown ?? [`# ${title}`, "", ...topBullets.map((bullet) => `- ${bullet}`)].join("\n");
}
