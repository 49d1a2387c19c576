import type { CheckpointOperations } from "#common/operations/checkpoint-operations.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { workingFolder } from "../coder/working-folder.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { CheckpointStore } from "./checkpoint-store.ts";

type Built = Pick<CheckpointOperations, "checkpointCreate" | "checkpointList">;

export function checkpointFamily({ path, database }: Pick<DataFolder, "path" | "database">): () => Built {
  const registry = new ProjectRegistry(database, path);
  const storeOf = (cwd: string | undefined) => new CheckpointStore(workingFolder(registry, cwd));

  const operations: Built = {
    checkpointCreate: ({ cwd, label }) => outcomeOf(async () => {
      const store = storeOf(cwd);
      const checkpoint = await store.create(label?.trim() || "checkpoint", new Date());
      return { ...checkpoint, currentBranch: await store.currentBranch() };
    }),

    checkpointList: ({ cwd }) => outcomeOf(async () => {
      const store = storeOf(cwd);
      const checkpoints = await store.list();
      const [currentBranch, dirtyTrackedCount] = await Promise.all([store.currentBranch(), store.dirtyTrackedCount()]);
      return { currentBranch, dirtyTrackedCount, checkpoints, lastUndo: null };
    }),
  };
  return () => operations;
}
