import type { Checkpoint, CheckpointFileChange, CheckpointUndo } from "#common/operations/checkpoint-operations.ts";
import { projectSlug } from "#common/projects/new-project-record.ts";
import { plainly } from "#common/text/plainly.ts";
import { someNames } from "#common/text/some-names.ts";
import { namesIn, runGit } from "../coder/run-git.ts";
import type { FilesBesideGit } from "./beside-git/files-beside-git.ts";
import { askRepository, type ExactWork } from "./exact-git.ts";
import { describeChanges } from "./file-changes.ts";
import { FolderStates, pathsWithin } from "./folder-states.ts";
import { readyRepository } from "./own-repository.ts";
import { SavedTrees, type SavedTree } from "./saved-trees.ts";
import { changesBetween } from "./tree-changes.ts";

/** Those of the last month stay in any case. */
const mostUndos = 30;
const month = 30 * 24 * 60 * 60 * 1000;
const mostNamed = 10;
const opposite = { added: "removed", removed: "added", changed: "changed" } as const;

/** Keeps a folder as it stands, and puts it back. Secrets, branch and what the owner has staged stay as they are. */
export class CheckpointStore {
  readonly #folder: string;
  readonly #saved: SavedTrees;
  readonly #states: FolderStates;
  readonly #beside: FilesBesideGit | undefined;

  /** A rewind leaves alone what git doesn't keep. With `beside`, what is changed of it from a checkpoint on can still be taken back. */
  constructor(folder: string, beside?: FilesBesideGit) {
    this.#beside = beside;
    this.#folder = folder;
    this.#saved = new SavedTrees(folder);
    this.#states = new FolderStates(folder, this.#saved);
  }

  async create(label: string, now: Date): Promise<{ tag: string; commitShort: string }> {
    const name = nameOf(label, now);
    await readyRepository(this.#folder);
    const tag = await this.#states.inTurn(async (work) => {
      const { tree, notes, files } = await this.#states.keepAll(work);
      if (files.size === 0) throw new Error("The project's folder holds no files that a checkpoint would keep.");
      await work.keepWritten();
      const saved = await this.#saved.save("checkpoints", name, { tree, notes, title: label });
      await this.#beside?.begin({ leftOut: notes.leftOut }, this.#beside.records.nameFor(saved)).catch(() => {});
      return saved;
    });
    return { tag, commitShort: (await this.#find(tag)).commitShort };
  }

  /** Another folder of the same repository as it stands, for this one. Newer checkpoints of the folder itself stay the first of the list. */
  async keepOther(folder: string, label: string, now: Date): Promise<void> {
    const other = new CheckpointStore(folder);
    await other.#states.inTurn(async (work) => {
      const { tree, notes } = await other.#states.keepAll(work);
      await work.keepWritten();
      await this.#saved.save("unmerged", nameOf(label, now), { tree, notes, title: label });
    });
  }

  /** Before some files are put back by others. To take that back touches no file but these. */
  async keepBefore({ restoredFrom, files }: { restoredFrom: string; files: readonly string[] }, time: Date): Promise<string> {
    return this.#states.inTurn(async (work) => {
      const { tree, notes } = await this.#states.keepAll(work, files);
      await work.keepWritten();
      return this.#saved.save("undo", `before-rewind-${timeName(time)}`, { tree, notes, before: { restoredFrom, onlyFiles: [...files], isOfUndo: false } });
    });
  }

  /** Writes what a checkpoint holds into another folder, which is empty. Gives back the short name of its commit. */
  async writeTo(folder: string, tag: string): Promise<string> {
    const { commit, commitShort } = await this.#find(tag);
    await this.#states.inTurn(async ({ git }) => {
      await git(["read-tree", commit], { index: "back" });
      await git(["checkout-index", "--all", `--prefix=${folder}/`], { index: "back" });
    });
    return commitShort;
  }

  /** The checkpoints, and what stood in the folder before each time that something was put back. The newest come first. */
  async list(): Promise<{ checkpoints: Checkpoint[]; undos: CheckpointUndo[] }> {
    const saved = await this.#saved.list();
    // The first counts as the last good state of the folder, which others never were.
    const own = saved.filter(({ shelf }) => shelf === "checkpoints");
    return {
      checkpoints: [...own, ...saved.filter(({ shelf }) => shelf === "unmerged")]
        .map(({ name, title, commitShort, createdAt }) => ({ tag: name, label: title, commitShort, createdAt })),
      undos: saved.flatMap(({ name, createdAt, before }) => (before ? [{ undoRef: name, at: createdAt, ...before }] : [])),
    };
  }

  /** The checkpoints in which any of the files is. */
  async listHolding(files: readonly string[]): Promise<Checkpoint[]> {
    const { checkpoints } = await this.list();
    if (checkpoints.length === 0 || files.length === 0) return [];
    // From a folder within the repository, git would look for the files in the same one of the checkpoint, which is that folder itself.
    const [top = ""] = await askRepository(this.#folder, "--show-toplevel");
    const holding = await runGit(top, ["log", "--no-walk", "--format=%h", ...checkpoints.map(({ commitShort }) => commitShort), "--", ...files], { env: { GIT_LITERAL_PATHSPECS: "1" } });
    const found = new Set(holding.split("\n"));
    return checkpoints.filter(({ commitShort }) => found.has(commitShort));
  }

  /** From the checkpoint to the folder as it stands. A model reads it without secrets. */
  async diff(tag: string, { isForModels = false } = {}): Promise<CheckpointFileChange[]> {
    const from = await this.#find(tag);
    return this.#states.inTurn(async (work) => {
      const { now, wayBack } = await this.#compare(work, from);
      return describeChanges(work.git, from.commit, now.tree, wayBack.map((change) => ({ ...change, change: opposite[change.change] })), isForModels ? this.#folder : undefined);
    });
  }

  /** The files that are no longer as they were at the checkpoint, commits or not. */
  async changedSince(tag: string): Promise<string[]> {
    const from = await this.#find(tag);
    return this.#states.inTurn(async (work) => (await this.#compare(work, from)).wayBack.map(({ path }) => path));
  }

  /** Puts the folder back, or one file of it. What stood there can be had again by its `undoRef`, also after a kill in between. */
  async rewind(tag: string, { isUndo = false, filePath }: { isUndo?: boolean; filePath?: string }, time: Date): Promise<{ restoredFrom: string; undoRef: string }> {
    const target = await this.#find(tag);
    const restoredFrom = (isUndo && target.before?.restoredFrom) || target.name;
    const { onlyFile = filePath, onlyFiles } = (isUndo && target.before) || {};
    return this.#states.inTurn(async (work) => {
      const { now, wayBack, rights } = await this.#compare(work, target, onlyFile ? [onlyFile] : onlyFiles);
      const { name: undoRef, left } = await this.#states.replace(work, { now, wayBack, rights }, () => this.#saved.save("undo", `before-rewind-${timeName(time)}`, {
        tree: now.tree, notes: now.notes, before: { restoredFrom, onlyFile, onlyFiles, isOfUndo: isUndo }, parent: target.commit,
      }));
      if (left.length > 0) {
        throw new Error(`All files were put back but these, where something stands that no checkpoint holds: ${someNames(left, mostNamed)}`);
      }
      await this.#tidyUp(isUndo ? tag : undefined);
      return { restoredFrom, undoRef };
    });
  }

  async currentBranch(): Promise<string> {
    return (await runGit(this.#folder, ["branch", "--show-current"])).trim() || "detached HEAD";
  }

  /** How many of the files that git knows differ from the last commit. */
  async dirtyTrackedCount(): Promise<number> {
    return runGit(this.#folder, ["diff", "--name-only", "-z", "HEAD", "--", "."]).then((names) => namesIn(names).length, () => 0);
  }

  async has(name: string): Promise<boolean> {
    return (await this.#look(name)) !== undefined;
  }

  async #find(name: string): Promise<SavedTree> {
    const found = await this.#look(name);
    if (!found) throw new Error(`This folder has no checkpoint "${name}".`);
    return found;
  }

  /** The owner, and a model that has it from him, know a checkpoint by what he has called it. */
  async #look(name: string): Promise<SavedTree | undefined> {
    const saved = await this.#saved.list();
    const label = name.trim().toLowerCase();
    return saved.find((one) => one.name === name) ?? saved.find(({ shelf, title }) => shelf === "checkpoints" && title.toLowerCase() === label);
  }

  /** The folder as it stands, and what would turn it into the saved tree. */
  async #compare(work: ExactWork, saved: SavedTree, only?: readonly string[]) {
    const { git } = work;
    const { commit, before } = saved;
    const namesOf = (tree: string) => git(["ls-tree", "-r", "-z", "--name-only", tree]).then(namesIn);
    const [held, broughtSince, { leftOut, rights }] = await Promise.all([
      // What others have put back has no commit of its own.
      namesOf(commit), before && saved.parent ? namesOf(saved.parent) : [], this.#saved.notesOf(saved),
    ]);
    const now = await this.#states.keepAll(work, [...held, ...broughtSince]);
    const isBroughtSince = new Set(broughtSince);
    const isLeftOut = pathsWithin(leftOut);
    const isMeant = new Set(only);
    const changes = (await changesBetween(git, now.tree, commit)).filter(({ path }) => !only || isMeant.has(path));
    const wayBack = changes.filter(({ path, change }) => change !== "removed" || isBroughtSince.has(path) || !isLeftOut(path));
    return { now, wayBack, rights };
  }

  async #tidyUp(usedUndo: string | undefined): Promise<void> {
    const undos = (await this.#saved.list()).filter(({ shelf }) => shelf === "undo");
    const isOld = ({ createdAt }: SavedTree, index: number) => index >= mostUndos && createdAt < Date.now() - month;
    const spare = undos.filter((undo, index) => undo.name === usedUndo || isOld(undo, index));
    // One that stays does no harm.
    await Promise.all(spare.map((undo) => this.#saved.forget(undo).catch(() => {})));
  }
}

function nameOf(label: string, now: Date): string {
  return `${projectSlug(plainly(label)).slice(0, 40).replace(/^-|-$/g, "") || "checkpoint"}-${timeName(now)}`;
}

/** "20261225-083015", as the owner's clock shows it. */
function timeName(time: Date): string {
  return time.toLocaleString("sv").replace(/[-:]/g, "").replace(" ", "-");
}
