import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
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
 * the owner's but the objects: what he has staged, his branch and his settings play no part.
 */
export async function withExactGit<Result>(folder: string, work: (git: ExactGit) => Promise<Result>): Promise<Result> {
  const [facts, settings] = await Promise.all([
    askRepository(folder, "--git-path", "objects", "--show-object-format"),
    runGit(folder, ["config", "--type=bool", "--get-regexp", diskSettings]).catch(() => ""),
  ]);
  const [objects = "", format = ""] = facts;
  const place = await mkdtemp(join(tmpdir(), "studio-git-"));
  try {
    await Promise.all(["refs", "objects", "info"].map((name) => mkdir(join(place, name))));
    await Promise.all([
      writeFile(join(place, "HEAD"), "ref: refs/heads/none\n"),
      writeFile(join(place, "info/attributes"), asTheyAre),
      writeFile(join(place, "config"), [
        "[core]", "repositoryformatversion = 1", "splitIndex = false", settings.replaceAll(/^core\.(\w+) /gm, "$1 = "),
        "[extensions]", `objectFormat = ${format}`, "",
      ].join("\n")),
    ]);
    const env = { GIT_DIR: place, GIT_WORK_TREE: folder, GIT_OBJECT_DIRECTORY: resolve(folder, objects) };
    return await work((args, { input, index = "now" } = {}) => {
      return runGit(folder, args, { env: { ...env, GIT_INDEX_FILE: join(place, index) }, input, needsNoFilters: true });
    });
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
