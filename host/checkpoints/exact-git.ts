import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { runGit } from "../coder/run-git.ts";

/** Each index is empty until something is put into it. */
export type ExactGit = (args: readonly string[], more?: { input?: string; index?: "now" | "back" }) => Promise<string>;

/** What the owner's repository has found out about the disk that it is on. */
const diskSettings = "^core\\.(filemode|symlinks|ignorecase|precomposeunicode)$";
/** Else git would turn line endings, and give the files to programs such as those for large files. */
const asTheyAre = "* -text -ident -filter !working-tree-encoding\n";

/**
 * Git commands over the files of one folder, byte for byte. They work in a repository of their own, which shares nothing with
 * the owner's but the objects: what he has staged, his branch and his settings play no part. The work may use its place on the disk.
 */
export async function withExactGit<Result>(folder: string, work: (git: ExactGit, place: string) => Promise<Result>): Promise<Result> {
  const [facts, settings] = await Promise.all([
    askRepository(folder, "--git-path", "objects", "--show-object-format"),
    runGit(folder, ["config", "--type=bool", "--get-regexp", diskSettings]).catch(() => ""),
  ]);
  const objects = resolve(folder, facts[0] ?? "");
  // On the folder's own disk, and by a name that "git gc" clears away should the host die.
  const place = await mkdtemp(join(objects, "tmp_studio-"));
  try {
    await Promise.all(["refs", "objects", "info"].map((name) => mkdir(join(place, name))));
    await Promise.all([
      writeFile(join(place, "HEAD"), "ref: refs/heads/none\n"),
      writeFile(join(place, "info/attributes"), asTheyAre),
      writeFile(join(place, "config"), [
        "[core]", "repositoryformatversion = 1", "splitIndex = false", settings.replaceAll(/^core\.(\w+) /gm, "$1 = "),
        // What a rewind replaces may exist nowhere else when the power fails.
        "fsync = committed", "fsyncMethod = batch",
        "[extensions]", `objectFormat = ${facts[1]}`, "",
      ].join("\n")),
    ]);
    const env = { GIT_DIR: place, GIT_WORK_TREE: folder, GIT_OBJECT_DIRECTORY: objects };
    const git: ExactGit = (args, { input, index = "now" } = {}) =>
      runGit(folder, args, { env: { ...env, GIT_INDEX_FILE: join(place, index) }, input, needsNoFilters: true });
    return await work(git, place);
  } finally {
    await rm(place, { recursive: true, force: true });
  }
}

/** What `git rev-parse` tells about the repository around a folder, one line for each thing asked. */
export async function askRepository(folder: string, ...asked: string[]): Promise<string[]> {
  const facts = await runGit(folder, ["rev-parse", ...asked]).catch((error: Error) => {
    if (!error.message.includes("not a git repository")) throw error;
    throw new Error('The project\'s folder is no git repository yet. Run "git init" in it first.');
  });
  return facts.split("\n");
}

/** For git commands with `-z`. */
export function listOf(entries: readonly string[]): string {
  return entries.map((entry) => `${entry}\0`).join("");
}
