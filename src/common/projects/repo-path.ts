/** A path as projects write it: "/" between folders, from the project's own folder, without a line number. */
export function normalizeRepoPath(path: string): string {
  return path.trim().replaceAll("\\", "/").replace(/(?::\d+){1,2}$/, "").replace(/^(?:\.?\/)+/, "");
}
