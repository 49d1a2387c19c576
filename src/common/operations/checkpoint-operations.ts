import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const newCheckpointSchema = z.object({
  /** Without one, the active project's folder. */
  cwd: z.string().optional(),
  label: z.string().optional(),
});

/** A project's folder as it was at a moment. */
export interface Checkpoint {
  /** Names it for the owner and for the host. */
  tag: string;
  label: string;
  commitShort: string;
  createdAt: number;
}

export interface CheckpointOperations {
  /** Keeps the folder as it stands. Branch, index and files stay as they are. */
  checkpointCreate(request: z.infer<typeof newCheckpointSchema>): Promise<
    Outcome<{ tag: string; commitShort: string; currentBranch: string; repoGraphMs?: number }>
  >;
  /** The newest first. */
  checkpointList(request: { cwd: string }): Promise<
    Outcome<{ currentBranch: string; dirtyTrackedCount: number; checkpoints: Checkpoint[] }>
  >;
}

export const checkpointArguments: ArgumentSchemas<CheckpointOperations> = {
  checkpointCreate: z.tuple([newCheckpointSchema]),
  checkpointList: z.tuple([z.object({ cwd: z.string() })]),
};
