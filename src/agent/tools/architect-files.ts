import type { ContextFile } from "#common/operations/context-file-operations.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { readContextFiles } from "#plans/project/context-files.ts";

const usualPaths = ["ARCHITECTURE.md", "MASTER_PLAN.md", "TRUTH_PLAN.md", "prisma/schema.prisma"];
const longestFile = 22_000;

/** What a reviewer should know of the task's project; nothing where it can't be read. */
export async function readArchitectContextFiles({ project }: TaskFacts, morePaths: readonly string[] = []): Promise<ContextFile[]> {
  if (!project?.path) return [];
  return readContextFiles({ paths: [...new Set([...usualPaths, ...morePaths])], projectPath: project.path, maxCharsPerFile: longestFile });
}
