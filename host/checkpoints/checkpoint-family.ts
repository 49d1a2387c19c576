import type { CheckpointOperations } from "#common/operations/checkpoint-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { workingFolder } from "../coder/working-folder.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { CheckpointStore } from "./checkpoint-store.ts";

export function checkpointFamily({ path, database }: Pick<DataFolder, "path" | "database">): () => CheckpointOperations {
  const registry = new ProjectRegistry(database, path);

  const operations: CheckpointOperations = {
    async checkpointCreate({ cwd, label }) {
      try {
        const store = new CheckpointStore(workingFolder(registry, cwd));
        const currentBranch = await store.currentBranch();
        return { ok: true, ...(await store.create(label?.trim() || "checkpoint", new Date())), currentBranch };
      } catch (error) {
        return { ok: false, error: reasonOf(error) };
      }
    },

    async checkpointList({ cwd }) {
      try {
        const store = new CheckpointStore(workingFolder(registry, cwd));
        const currentBranch = await store.currentBranch();
        const [checkpoints, dirtyTrackedCount] = await Promise.all([store.list(), store.dirtyTrackedCount()]);
        return { ok: true, currentBranch, dirtyTrackedCount, checkpoints };
      } catch (error) {
        return { ok: false, error: reasonOf(error) };
      }
    },
  };
  return () => operations;
}
