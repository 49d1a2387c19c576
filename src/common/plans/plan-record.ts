import { z } from "zod";

export const planChecklistItemSchema = z.object({
  /** "plan_step_<n>", counted from 1 in the order of the text. */
  id: z.string(),
  /** The nearest heading above the step. */
  phase: z.string(),
  label: z.string(),
  status: z.enum(["pending", "in_progress", "done"]),
  /** When the status was last changed without a new text. */
  changedAt: z.number().optional(),
  /** The change of files with which it was done: once that is taken back, it is open again. */
  doneFor: z.string().optional(),
});

const planCommentSchema = z.object({
  id: z.string(),
  sectionHeading: z.string(),
  comment: z.string(),
  createdAt: z.number(),
  resolved: z.boolean().optional(),
});

/** What one save changed in a plan. */
const planUpdateReceiptSchema = z.object({
  baseVersion: z.number().optional(),
  addedSections: z.array(z.string()),
  updatedSections: z.array(z.string()),
  /** Sections that the new text had dropped and the merge put back. */
  autoRestoredSections: z.array(z.string()),
  /** The same for files, rows of tables and data models within its sections. */
  restoredDetailsCount: z.number().optional(),
  preservedSectionsCount: z.number(),
  mermaidUpdated: z.boolean(),
  mermaidStatus: z.enum(["unchanged", "sanitized", "updated", "recovered_prior_valid"]).optional(),
  checklistAddedCount: z.number(),
  modeUsed: z.enum(["initial", "reconciled_full", "surgical_patch", "merged_plans"]),
});

export const planRevisionSchema = z.object({
  version: z.number().int().positive(),
  /** What the plan was called with this text. */
  title: z.string().optional(),
  /** The whole text. Its checkboxes say the same as `checklist`. */
  markdown: z.string(),
  changeSummary: z.string(),
  source: z.enum(["agent", "user_edit", "advisor_critique", "plan_merge"]),
  /** The review whose critique this revision took in. */
  reviewId: z.string().optional(),
  receipt: planUpdateReceiptSchema.optional(),
  /** The owner hasn't approved it so far, and has to. */
  waitsForApproval: z.literal(true).optional(),
  /** The agent had read something from outside in the chat that it wrote this in. */
  hasReadOutside: z.literal(true).optional(),
  createdAt: z.number(),
  checklist: z.array(planChecklistItemSchema),
  comments: z.array(planCommentSchema),
});

/** All of a plan but its revisions. */
export const planHeadSchema = z.object({
  planId: z.string().min(1),
  sessionId: z.string(),
  companyEntityId: z.string(),
  projectPath: z.string().optional(),
  title: z.string(),
  version: z.number(),
  status: z.enum(["draft", "pending_approval", "approved", "in_progress", "completed", "superseded"]),
  riskTier: z.enum(["low", "elevated"]),
  /** Nothing is done before the owner has said yes. */
  requiresApproval: z.boolean(),
  /** It may be worked on, though nobody has approved it. */
  neededNoApproval: z.literal(true).optional(),
  topBullets: z.array(z.string()),
  totalSteps: z.number(),
  completedSteps: z.number(),
  canUndo: z.boolean(),
  canRedo: z.boolean(),
  createdAt: z.number(),
  updatedAt: z.number(),
  /** Rules that the plan keeps for good, whatever a new text leaves out. */
  pinnedInvariants: z.array(z.string()),
});

export const planArtifactSchema = planHeadSchema.extend({
  /** Oldest first; the last one is the plan as it stands. */
  revisions: z.array(planRevisionSchema),
  /** What an undo took back; the first is the next that a redo restores. */
  undoneRevisions: z.array(planRevisionSchema),
});

/** A plan as lists, its card in the chat and the store's list keep it. */
export const planSummarySchema = planHeadSchema
  .omit({ createdAt: true, pinnedInvariants: true, canUndo: true, canRedo: true })
  .extend({ canUndo: z.literal(true).optional(), canRedo: z.literal(true).optional() });

export type PlanChecklistItem = z.infer<typeof planChecklistItemSchema>;
export type PlanUpdateReceipt = z.infer<typeof planUpdateReceiptSchema>;
export type PlanRevision = z.infer<typeof planRevisionSchema>;
export type PlanHead = z.infer<typeof planHeadSchema>;
export type PlanKey = Pick<PlanHead, "companyEntityId" | "planId">;
export type PlanArtifact = z.infer<typeof planArtifactSchema>;
export type PlanSummary = z.infer<typeof planSummarySchema>;
