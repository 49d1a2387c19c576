import { mkdir, mkdtemp, readdir, rename, rm, writeFile } from "node:fs/promises";
import { join, relative, resolve } from "node:path";
import { runGit } from "../coder/run-git.ts";

interface ExactInput {
  input?: string;
  /** Each is empty until something is put into it. */
  index?: "now" | "back";
  /** Writes files as they come into one pack: that is forced to the disk at once, and objects one by one. */
  inOnePack?: boolean;
}
export type ExactGit = (args: readonly string[], more?: ExactInput) => Promise<string>;

export interface ExactWork {
  git: ExactGit;
  /** A folder on the disk of the project that the work may use. */
  place: string;
  /** What git writes stays apart until this brings it into the owner's repository: what fails leaves nothing there. */
  keepWritten: () => Promise<void>;
}

/** What the owner's repository has found out about the disk that it is on. */
const diskSettings = "^core\\.(filemode|symlinks|ignorecase|precomposeunicode)$";
/** Else git would turn line endings, and give the files to programs such as those for large files. */
const asTheyAre = "* -text -ident -filter !working-tree-encoding\n";
/** Only large files come into packs. Flushed in a batch, others beside them would take the unfinished pack along. */
const allInOnePack = ["-c", "core.bigFileThreshold=1", "-c", "core.fsyncMethod=fsync"];

/**
 * Git commands over the files of one folder, byte for byte. They work in a repository of their own, which shares nothing with
 * the owner's but the objects: what he has staged, his branch and his settings play no part.
 */
export async function withExactGit<Result>(folder: string, work: (tools: ExactWork) => Promise<Result>): Promise<Result> {
  const [facts, settings, version] = await Promise.all([
    askRepository(folder, "--git-path", "objects", "--show-object-format"),
    runGit(folder, ["config", "--type=bool", "--get-regexp", diskSettings]).catch(() => ""),
    runGit(folder, ["version"]),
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
    const written = join(place, "objects");
    const env = {
      GIT_DIR: place, GIT_WORK_TREE: folder, GIT_OBJECT_DIRECTORY: written,
      // In quotes, it may hold the sign that stands between two of them.
      GIT_ALTERNATE_OBJECT_DIRECTORIES: JSON.stringify(objects),
    };
    const git: ExactGit = (args, { input, index = "now", inOnePack = false } = {}) => runGit(
      folder, inOnePack && fillsPacks(version) ? [...allInOnePack, ...args] : args,
      { env: { ...env, GIT_INDEX_FILE: join(place, index) }, input, needsNoFilters: true },
    );
    return await work({ git, place, keepWritten: () => moveObjects(written, objects) });
  } finally {
    await rm(place, { recursive: true, force: true });
  }
}

/** Older versions would begin a new one for each file. */
function fillsPacks(version: string): boolean {
  const [major = 0, minor = 0] = (version.match(/\d+/g) ?? []).map(Number);
  return major > 2 || (major === 2 && minor >= 37);
}

async function moveObjects(from: string, to: string): Promise<void> {
  const files = (await readdir(from, { recursive: true, withFileTypes: true })).filter((entry) => entry.isFile());
  // Git reads a pack as soon as its index is there.
  for (const { parentPath, name } of files.toSorted((one, other) => Number(one.name.endsWith(".idx")) - Number(other.name.endsWith(".idx")))) {
    const folder = join(to, relative(from, parentPath));
    await mkdir(folder, { recursive: true });
    await rename(join(parentPath, name), join(folder, name));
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
