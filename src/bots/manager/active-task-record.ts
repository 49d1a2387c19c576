import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { checklistStepSchema } from "./checklist.ts";

export const activeTaskSchema = z.object({
  status: z.enum(["active", "paused_for_user", "completed"]),
  title: z.string(),
  /** The service or site the task is about, or "". */
  domainScope: z.string(),
  /** The owner's goal as first given. */
  originalPrompt: z.string(),
  /** What the owner added later, in order. */
  refinements: entriesOf(z.string()),
  checklist: entriesOf(checklistStepSchema),
  executionLog: entriesOf(z.string()),
  pausedQuestion: z.string().optional(),
  /** The chat in which the task is worked on, and asked about. */
  sessionId: z.string().optional(),
  updatedAt: z.number(),
});

/** The one pinned task that the agent works on: its memory from step to step. */
export type ActiveTaskArtifact = z.infer<typeof activeTaskSchema>;
