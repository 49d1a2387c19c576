import type { SavedPlan, StoredPlan } from "#common/operations/plan-operations.ts";
import type { PlanArtifact } from "#common/plans/plan-record.ts";

/** What a save has to hand over: only the revisions that `before` doesn't have as they are. */
export function savedPlanOf(plan: PlanArtifact, before: StoredPlan | null): SavedPlan {
  const { revisions, undoneRevisions, ...head } = plan;
  const known = new Set(before && [...before.plan.revisions, ...before.plan.undoneRevisions]);
  return {
    companyEntityId: plan.companyEntityId,
    planId: plan.planId,
    head,
    revisions: revisions.map(({ version }) => version),
    undoneRevisions: undoneRevisions.map(({ version }) => version),
    changed: [...revisions, ...undoneRevisions].filter((revision) => !known.has(revision)),
    basedOn: before?.change ?? 0,
    ...(before?.written !== undefined && { takesIn: before.written }),
  };
}

/** The plan that such a save makes of the one before. */
export function planAfterSave({ head, revisions, undoneRevisions, changed }: SavedPlan, before: PlanArtifact | undefined): PlanArtifact {
  const known = [...(before?.revisions ?? []), ...(before?.undoneRevisions ?? []), ...changed];
  const byVersion = new Map(known.map((revision) => [revision.version, revision]));
  const pick = (versions: readonly number[]) => versions.flatMap((version) => byVersion.get(version) ?? []);
  return { ...head, revisions: pick(revisions), undoneRevisions: pick(undoneRevisions) };
}
