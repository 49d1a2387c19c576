import type { ContextFile } from "#common/operations/context-file-operations.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";

const usualPaths = ["ARCHITECTURE.md", "MASTER_PLAN.md", "TRUTH_PLAN.md", "prisma/schema.prisma"];
const longestFile = 22_000;

/** What a reviewer should know of the task's project; nothing where it can't be read. */
export async function readArchitectContextFiles(
  { getShellBridge, task }: Pick<ExtendedToolContext, "getShellBridge" | "task">,
  morePaths: readonly string[] = [],
): Promise<ContextFile[]> {
  const read = getShellBridge()?.webAiReadContextFiles;
  const projectPath = task.project?.path;
  if (!read || !projectPath) return [];
  const paths = [...new Set([...usualPaths, ...morePaths])];
  return read({ paths, projectPath, maxCharsPerFile: longestFile }).then(({ files }) => files, () => []);
}
