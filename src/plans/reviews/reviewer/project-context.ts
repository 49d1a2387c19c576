import type { ContextFile } from "#common/operations/context-file-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { longestAuditContext } from "../../plan-limits.ts";

interface ProjectContext {
  files: ContextFile[];
  /** What was done last, to stand before the text under review; "" where that isn't known. */
  commits: string;
}

const commitsFile = "__RECENT_GIT_LOG_STAT__.txt";

/** What a reviewer should know of a project. Without a project, or where it can't be read, that is nothing. */
export async function readProjectContext(
  projectPath: string | undefined, paths: readonly string[], planMarkdownHint: string,
): Promise<ProjectContext> {
  const request = { paths: [...paths], projectPath, maxCharsPerFile: longestAuditContext, includeWorkspaceDigest: true, planMarkdownHint };
  const read = projectPath ? await getShellBridge()?.webAiReadContextFiles?.(request).catch(() => null) : null;
  const files = read?.files ?? [];
  const log = files.find(({ path }) => path === commitsFile)?.content.trim();
  return {
    files: files.filter(({ path }) => path !== commitsFile),
    commits: log ? `=== RECENT REPOSITORY GIT COMMITS (git log -n 8 --oneline --stat) ===\n${log}\n\n` : "",
  };
}
