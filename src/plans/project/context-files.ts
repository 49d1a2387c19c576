import type { ContextFile, ContextFileOperations } from "#common/operations/context-file-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

/** Characters of project files and plan that a reviewer gets. */
export const longestAuditContext = 80_000;

/** Files for a reviewer; none where they can't be read. */
export async function readContextFiles(request: Parameters<ContextFileOperations["webAiReadContextFiles"]>[0]): Promise<ContextFile[]> {
  const read = await getShellBridge()?.webAiReadContextFiles?.(request).catch(() => null);
  return read?.files ?? [];
}

/** What a model is told of files that the reviewer never saw; "" where he saw all of them. */
export function noteMissingFiles(asked: readonly string[], files: readonly ContextFile[]): string {
  const missing = asked.filter((path) => !files.some((file) => file.path === path));
  if (missing.length === 0) return "";
  return `⚠️ Answered without ${missing.join(", ")}: not found in an open project, not readable, or full of secrets. Say so if it matters to the owner.`;
}

interface ProjectContext {
  files: ContextFile[];
  /** What was done last, to stand before the text under review; "" where that isn't known. */
  commits: string;
}

const commitsFile = "__RECENT_GIT_LOG_STAT__.txt";

/** What a reviewer should know of a project; nothing without one. */
export async function readProjectContext(
  projectPath: string | undefined, paths: readonly string[], planMarkdownHint: string,
): Promise<ProjectContext> {
  const request = { paths: [...paths], projectPath, maxCharsPerFile: longestAuditContext, includeWorkspaceDigest: true, planMarkdownHint };
  const files = projectPath ? await readContextFiles(request) : [];
  const log = files.find(({ path }) => path === commitsFile)?.content.trim();
  return {
    files: files.filter(({ path }) => path !== commitsFile),
    commits: log ? `=== RECENT REPOSITORY GIT COMMITS (git log -n 8 --oneline --stat) ===\n${log}\n\n` : "",
  };
}
