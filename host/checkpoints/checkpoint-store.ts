import type { Checkpoint, CheckpointFileChange, CheckpointUndo } from "#common/operations/checkpoint-operations.ts";
import { projectSlug } from "#common/projects/new-project-record.ts";
import { namesIn, runGit } from "../coder/run-git.ts";
import { listOf, withExactGit, type ExactGit } from "./exact-git.ts";
import { describeChanges } from "./file-changes.ts";
import { findKeptFiles } from "./kept-files.ts";
import { putBack } from "./put-back.ts";
import { SavedTrees, type SavedTree, type TreeNotes } from "./saved-trees.ts";
import { changesBetween } from "./tree-changes.ts";

/** As in a folder that a repository around it ignores. */
const nothingToKeep = 'Git sees no files in the project\'s folder. Run "git init" in it if a repository around it ignores it.';
const mostUndos = 30;

/** The last work in each folder: two rewinds at a time would mix their files. */
const lastWork = new Map<string, Promise<unknown>>();

/** Keeps a folder as it stands, and puts it back. Secrets, branch and what the owner has staged stay as they are. */
export class CheckpointStore {
  readonly #folder: string;
  readonly #saved: SavedTrees;

  constructor(folder: string) {
    this.#folder = folder;
    this.#saved = new SavedTrees(folder);
  }

  async create(label: string, now: Date): Promise<{ tag: string; commitShort: string }> {
    const name = `${projectSlug(label).slice(0, 40).replace(/^-|-$/g, "") || "checkpoint"}-${timeName(now)}`;
    const tag = await this.#inTurn(async (git) => {
      const { tree, notes, isEmpty } = await this.#keepNow(git);
      if (isEmpty) throw new Error(nothingToKeep);
      return this.#saved.save("checkpoints", name, { tree, title: label, notes });
    });
    return { tag, commitShort: (await this.#find(tag)).commitShort };
  }

  /** The checkpoints, and what stood in the folder before each time that something was put back. The newest come first. */
  async list(): Promise<{ checkpoints: Checkpoint[]; undos: CheckpointUndo[] }> {
    const saved = await this.#saved.list();
    return {
      checkpoints: saved.filter(({ shelf }) => shelf === "checkpoints")
        .map(({ name, title, commitShort, createdAt }) => ({ tag: name, label: title, commitShort, createdAt })),
      undos: saved.flatMap(({ name, notes: { before } }) => (before ? [{ undoRef: name, ...before }] : [])),
    };
  }

  /** From the checkpoint to the folder as it stands. */
  async diff(tag: string): Promise<CheckpointFileChange[]> {
    const from = await this.#find(tag);
    return this.#inTurn(async (git) => {
      const { tree } = await this.#keepNow(git, from);
      return describeChanges(git, from.commit, tree, await changesBetween(git, from.commit, tree));
    });
  }

  /** Puts the folder back, or one file of it. What stood there can be had again by its `undoRef`, also after a kill in between. */
  async rewind(tag: string, { isUndo = false, filePath }: { isUndo?: boolean; filePath?: string }, now: Date): Promise<{ restoredFrom: string; undoRef: string }> {
    const target = await this.#find(tag);
    const { before, leftOut, ownersOnly } = target.notes;
    const onlyFile = filePath ?? (isUndo ? before?.onlyFile : undefined);
    const restoredFrom = (isUndo && before?.restoredFrom) || tag;
    return this.#inTurn(async (git) => {
      const { tree, notes } = await this.#keepNow(git, target);
      const [changes, undoRef] = await Promise.all([
        changesBetween(git, tree, target.commit, onlyFile),
        this.#saved.save("undo", `before-${isUndo ? "undo" : "rewind"}-${timeName(now)}`, {
          tree, title: `Before ${restoredFrom}`, notes: { ...notes, before: { restoredFrom, onlyFile, at: now.getTime(), isOfUndo: isUndo } },
        }),
      ]);
      await putBack(this.#folder, git, changes.filter(({ path }) => !leftOut.includes(path)), ownersOnly);
      const undos = (await this.#saved.list()).filter(({ shelf }) => shelf === "undo");
      for (const undo of undos) {
        if ((isUndo && undo.name === tag) || undos.indexOf(undo) >= mostUndos) await this.#saved.forget(undo);
      }
      return { restoredFrom, undoRef };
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

  async #find(name: string): Promise<SavedTree> {
    const found = (await this.#saved.list()).find((saved) => saved.name === name);
    if (!found) throw new Error(`This folder has no checkpoint "${name}".`);
    return found;
  }

  /** The folder as it stands, with all files there that the other tree holds: else putting that back could lose them. */
  async #keepNow(git: ExactGit, other?: SavedTree): Promise<{ tree: string; notes: TreeNotes; isEmpty: boolean }> {
    const heldThere = other ? namesIn(await git(["ls-tree", "-r", "-z", "--name-only", other.commit])) : [];
    const { names, ...notes } = await findKeptFiles(this.#folder, heldThere);
    await git(["update-index", "--add", "--remove", "-z", "--stdin"], { input: listOf(names) });
    return { tree: (await git(["write-tree"])).trim(), notes, isEmpty: names.length === 0 };
  }

  async #inTurn<Result>(work: (git: ExactGit) => Promise<Result>): Promise<Result> {
    const result = (lastWork.get(this.#folder) ?? Promise.resolve()).then(() => withExactGit(this.#folder, work));
    const end = result.catch(() => {});
    lastWork.set(this.#folder, end);
    await end;
    if (lastWork.get(this.#folder) === end) lastWork.delete(this.#folder);
    return result;
  }
}

/** "20261225-083015", as the owner's clock shows it. */
function timeName(time: Date): string {
  return time.toLocaleString("sv").replace(/[-:]/g, "").replace(" ", "-");
}
