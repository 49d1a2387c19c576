import { getShellBridge } from "#platform/shell/shell-bridge.ts";

const lifetimeMs = 12_000;
const mostCached = 200;

interface WorkspaceFileCache {
  cwd: string;
  files: readonly string[];
  fetchedAt: number;
}

let cache: WorkspaceFileCache | null = null;

/** Paths in the active project's folder; none where they can't be read. */
export async function listRepoFilesCached(query: string, limit = 10): Promise<string[]> {
  const list = getShellBridge()?.coderListRepoFiles;
  if (!list) return [];
  const ask = (request: Parameters<typeof list>[0]) => list(request).catch(() => null);

  if (!cache || Date.now() - cache.fetchedAt > lifetimeMs) {
    const all = await ask({ limit: mostCached });
    if (all?.ok) cache = { cwd: all.cwd, files: all.files, fetchedAt: Date.now() };
  }
  const found = query ? await ask({ query, limit }) : null;
  if (found?.ok) return found.files;
  return (cache?.files ?? []).filter((file) => file.toLowerCase().includes(query)).slice(0, limit);
}

export function forgetRepoFiles(): void {
  cache = null;
}
