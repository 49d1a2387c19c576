/*
 * Finds file paths of the active project through the shell, and keeps one list without a query for
 * 12 seconds. A query is put to the shell anew; the kept list answers when there is no query or
 * the shell fails.
 */
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { activeProject } from "../context/active-project.ts";

const lifetimeMs = 12_000;
const mostCached = 200;

interface WorkspaceFileCache {
  cwd: string;
  files: readonly string[];
  fetchedAt: number;
}

let cache: WorkspaceFileCache | null = null;

/** Paths in the folder of the chat's project; none where they can't be read. */
export async function listRepoFilesCached(query: string, limit = 10): Promise<string[]> {
  const list = getShellBridge()?.coderListRepoFiles;
  const { path: cwd } = activeProject();
  if (!list || !cwd) return [];
  const ask = (request: Parameters<typeof list>[0]) => list({ cwd, ...request }).catch(() => null);

  // Must come before the refresh: if that fails, paths of another folder would be offered.
  if (cache?.cwd !== cwd) cache = null;
  if (!cache || Date.now() - cache.fetchedAt > lifetimeMs) {
    const all = await ask({ limit: mostCached });
    // A failed refresh leaves the old list and its time, so the next call tries again.
    if (all?.ok) cache = { cwd, files: all.files, fetchedAt: Date.now() };
  }
  const found = query ? await ask({ query, limit }) : null;
  if (found?.ok) return found.files;
  return (cache?.files ?? []).filter((file) => file.toLowerCase().includes(query)).slice(0, limit);
}

export function forgetRepoFiles(): void {
  cache = null;
}
