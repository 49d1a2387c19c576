import { stat } from "node:fs/promises";
import { join } from "node:path";
import type { WorkspaceFacts } from "#common/operations/mission-operations.ts";
import { isEnvFile } from "#common/projects/env-files.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { namesIn, runGit } from "../coder/run-git.ts";
import { withoutSecretsInDiff } from "../coder/secrets-read.ts";
import { headOf, readStatus } from "../git/repository-state.ts";

const most = { diffs: 40, commits: 50, patchLength: 20_000 };

/** Where the work in a project's folder stands. A folder without a repository has neither branch nor changes. */
export async function readWorkspaceFacts(folder: string, since?: number): Promise<WorkspaceFacts> {
  const branchName = await runGit(folder, ["branch", "--show-current"]).then((name) => name.trim() || null, () => undefined);
  const nothing = { workspacePath: folder, branchName: null, recentDiffs: [], commitsSince: [] };
  if (branchName === undefined) return nothing;
  const head = await headOf(folder);
  const [recentDiffs, commitsSince] = await Promise.all([
    head ? readDiffs(folder, head) : [],
    head && since ? readCommits(folder, since) : [],
  ]);
  return { workspacePath: folder, branchName, recentDiffs, commitsSince };
}

async function readDiffs(folder: string, head: string): Promise<WorkspaceFacts["recentDiffs"]> {
  const changed = await readStatus(folder);
  const times = await Promise.all(changed.map(({ path }) => stat(join(folder, path)).then(({ mtimeMs }) => mtimeMs, () => Date.now())));
  const newest = changed.map(({ path, staged }, index) => ({ path, isNew: staged === "?", at: times[index] ?? 0 }))
    .toSorted((one, other) => other.at - one.at).slice(0, most.diffs);
  return Promise.all(newest.map(async ({ path, isNew }) => {
    // The panel is no place for the secrets in it.
    if (isEnvFile(path)) return { filePath: path, additions: 0, deletions: 0, patch: "" };
    const shown = await withoutSecretsInDiff(await (isNew ? readNewFile(folder, path) : runGit(folder, ["diff", head, "--", path])), folder, [path]);
    // Above the first change stand the names only.
    const patch = /^@@[^]*/m.exec(shown)?.[0] ?? "";
    const count = (sign: string) => patch.split("\n").filter((line) => line.startsWith(sign)).length;
    return { filePath: path, additions: count("+"), deletions: count("-"), patch: firstCharacters(patch, most.patchLength) };
  }));
}

/** Git compares it with nothing, and says by its exit code that both differ. */
async function readNewFile(folder: string, path: string): Promise<string> {
  return runGit(folder, ["diff", "--no-index", "--", "/dev/null", path]).catch((error: { output?: string }) => error.output ?? "");
}

/** Beside the folder, its repository may hold another company's project. */
async function readCommits(folder: string, since: number): Promise<WorkspaceFacts["commitsSince"]> {
  const listed = await runGit(folder, ["log", `--since=${new Date(since).toISOString()}`, `--max-count=${most.commits}`, "-z", "--format=%h%x09%ct%x09%s", "--", "."]);
  return namesIn(listed).map((entry) => {
    const [hash = "", seconds = "0", ...subject] = entry.split("\t");
    return { hash, at: Number(seconds) * 1000, subject: subject.join("\t") };
  });
}
