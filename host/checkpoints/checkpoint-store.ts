import { createHash } from "node:crypto";
import { copyFile, lstat, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import type { Checkpoint } from "#common/operations/checkpoint-operations.ts";
import { isEnvFile, withoutEnvFiles } from "#common/projects/env-files.ts";
import { projectSlug } from "#common/projects/new-project-record.ts";
import { madeFolders } from "../coder/repo-files.ts";
import { namesIn, runGit } from "../coder/run-git.ts";

const largestNewFile = 50_000_000;
const leftOut = [...withoutEnvFiles, ":(exclude,glob)**/.daravor/**"];
/** As in a folder that a repository around it ignores. */
const nothingToKeep = 'Git sees no files in the project\'s folder. Run "git init" in it if a repository around it ignores it.';
const author = {
  GIT_AUTHOR_NAME: "Studio", GIT_AUTHOR_EMAIL: "studio@localhost", GIT_COMMITTER_NAME: "Studio", GIT_COMMITTER_EMAIL: "studio@localhost",
};

/**
 * The checkpoints of one folder, in the git repository that it belongs to. Each is a commit without parents, whose tree is
 * the folder and nothing else. The references stand apart from branches and tags, so that no push takes them along.
 */
export class CheckpointStore {
  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
  }

  async create(label: string, now: Date): Promise<{ tag: string; commitShort: string }> {
    const references = await this.#references();
    const tag = `${projectSlug(label).slice(0, 40).replace(/^-|-$/g, "") || "checkpoint"}-${timeName(now)}`;
    const tree = await this.#withIndexOfItsOwn(async (env) => {
      const git = (args: string[], input?: string) => runGit(this.#folder, args, { env, input });
      // Git would look into each submodule, and run what the settings there name.
      const submodules = namesIn(await git(["ls-files", "--stage", "-z"])).flatMap((entry) => /^160000 .*?\t([^]*)/.exec(entry)?.[1] ?? []);
      await git(["add", "--update", "--", ".", ...leftOut, ...submodules.map((path) => `:(exclude,literal)${path}`)]);
      const added = await this.#newFiles(await git(["ls-files", "--others", "--exclude-standard", "-z", "--", "."]).then(namesIn));
      await git(["update-index", "--add", "--remove", "-z", "--stdin"], listOf(added));
      // The rest of the repository may be in the middle of a merge, which no tree can hold.
      const entries = namesIn(await git(["ls-files", "--stage", "-z"])).filter((entry) => /^\S+ \S+ 0\t/.test(entry));
      if (entries.length === 0) throw new Error(nothingToKeep);
      await git(["read-tree", "--empty"]);
      await git(["update-index", "-z", "--index-info"], listOf(entries));
      // A partial clone would fetch what it lacks.
      return git(["write-tree", "--missing-ok"]);
    });
    const commit = await runGit(this.#folder, ["commit-tree", "--no-gpg-sign", tree.trim()], { env: author, input: label });
    await runGit(this.#folder, ["update-ref", `${references}/${tag}`, commit.trim()]);
    return { tag, commitShort: (await runGit(this.#folder, ["rev-parse", "--short", commit.trim()])).trim() };
  }

  async list(): Promise<Checkpoint[]> {
    const references = await this.#references();
    const format = "%(refname:lstrip=4)%00%(objectname:short)%00%(creatordate:unix)%00%(contents:subject)";
    const lines = await runGit(this.#folder, ["for-each-ref", "--sort=-refname", "--sort=-creatordate", `--format=${format}`, references]);
    return lines.split("\n").filter(Boolean).map((line) => {
      const [tag = "", commitShort = "", seconds = "", label = ""] = line.split("\0");
      return { tag, label, commitShort, createdAt: Number(seconds) * 1000 };
    });
  }

  async currentBranch(): Promise<string> {
    return (await runGit(this.#folder, ["branch", "--show-current"])).trim() || "detached HEAD";
  }

  /** How many of the files that git knows differ from the last commit. */
  async dirtyTrackedCount(): Promise<number> {
    const changed = ["diff", "--no-ext-diff", "--name-only", "-z", "HEAD", "--", "."];
    return runGit(this.#folder, changed).then((names) => namesIn(names).length, () => 0);
  }

  /** Where this folder's checkpoints are kept: other projects may share its repository. */
  async #references(): Promise<string> {
    const prefix = await runGit(this.#folder, ["rev-parse", "--show-prefix"]).catch((error: Error) => {
      if (!error.message.includes("not a git repository")) throw error;
      throw new Error('The project\'s folder is no git repository yet. Run "git init" in it first.');
    });
    const folderId = createHash("sha256").update(prefix.trimEnd()).digest("hex").slice(0, 8);
    return `refs/daravor/checkpoints/${folderId}`;
  }

  /** The owner may have half of his work staged: that stays as it is. */
  async #withIndexOfItsOwn<Result>(work: (env: NodeJS.ProcessEnv) => Promise<Result>): Promise<Result> {
    const place = await mkdtemp(join(tmpdir(), "studio-index-"));
    try {
      const index = join(place, "index");
      const owners = (await runGit(this.#folder, ["rev-parse", "--git-path", "index"])).trim();
      // Missing before the first file was added.
      await copyFile(resolve(this.#folder, owners), index).catch(() => {});
      return await work({ GIT_INDEX_FILE: index });
    } finally {
      await rm(place, { recursive: true, force: true });
    }
  }

  async #newFiles(names: string[]): Promise<string[]> {
    const own = names.filter((name) => {
      return !isEnvFile(name) && !name.split("/").some((part) => part === ".daravor" || madeFolders.has(part));
    });
    const isSmall = await Promise.all(own.map((name) => {
      return lstat(join(this.#folder, name)).then((file) => !file.isDirectory() && file.size <= largestNewFile, () => false);
    }));
    return own.filter((_, index) => isSmall[index]);
  }
}

/** For git commands with `-z`. */
function listOf(entries: readonly string[]): string {
  return entries.map((entry) => `${entry}\0`).join("");
}

/** "20261225-083015", as the owner's clock shows it. */
function timeName(time: Date): string {
  return time.toLocaleString("sv").replace(/[-:]/g, "").replace(" ", "-");
}
