import { z } from "zod";
import { planArtifactSchema, planHeadSchema, planRevisionSchema, type PlanSummary } from "#common/plans/plan-record.ts";
import type { ArgumentSchemas } from "./operation-types.ts";

const companySchema = z.object({ companyEntityId: z.string().min(1), projectPath: z.string().optional() });
const planKeySchema = z.object({ companyEntityId: z.string().min(1), planId: z.string().regex(/^[\w-]{1,80}$/) });

export const savedPlanSchema = planKeySchema.extend({
  head: planHeadSchema,
  /** The versions that the plan consists of from now on, in their order. Any other is forgotten. */
  revisions: z.array(z.number()),
  undoneRevisions: z.array(z.number()),
  /** The revisions that are new or have changed since `basedOn`. */
  changed: z.array(planRevisionSchema),
  /** The `change` of the plan that this one was made from; 0 for a new plan. */
  basedOn: z.number(),
  /** What was `written` into its copy by then. */
  takesIn: z.string().optional(),
});
export type SavedPlan = z.infer<typeof savedPlanSchema>;

export const storedPlanSchema = z.object({
  plan: planArtifactSchema,
  /** Counts the saves of this plan. */
  change: z.number(),
  /** The text of its copy in the project, where somebody has changed that since. */
  written: z.string().optional(),
});
export type StoredPlan = z.infer<typeof storedPlanSchema>;

/** The plans of the owner's companies, one row for each revision. */
export interface PlanOperations {
  /** Newest change first. */
  plansList(request: z.infer<typeof companySchema>): Promise<{ ok: boolean; plans: PlanSummary[] }>;
  plansGet(request: z.infer<typeof planKeySchema>): Promise<{ ok: true; stored: StoredPlan | null }>;
  /**
   * Answers when the plan is on the disk. `isOutdated`: another window has saved it meanwhile, or somebody has written
   * into its copy, and nothing was saved; the change has to be made again on the plan as it stands now.
   */
  plansSave(plan: SavedPlan): Promise<{ ok: true; change: number } | { ok: false; isOutdated: boolean; error: string }>;
  plansDelete(request: z.infer<typeof planKeySchema>): Promise<void>;
}

export const planArguments: ArgumentSchemas<PlanOperations> = {
  plansList: z.tuple([companySchema]),
  plansGet: z.tuple([planKeySchema]),
  plansSave: z.tuple([savedPlanSchema]),
  plansDelete: z.tuple([planKeySchema]),
};
