import { randomUUID } from "node:crypto";
import { sep } from "node:path";
import type { CheckpointFileChange, StudioChange, TurnedChange } from "#common/operations/checkpoint-operations.ts";
import { describeFilesThatStay } from "#common/projects/files-that-stay.ts";
import { isOwnReport } from "#common/projects/own-reports.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { namesIn } from "../coder/run-git.ts";
import { realNameIn } from "../projects/path-in-folder.ts";
import { BesideChanges, describeBeside, type Tell } from "./beside-git/beside-changes.ts";
import type { BesideFile } from "./beside-git/beside-records.ts";
import type { FileState } from "./beside-git/file-state.ts";
import { isKept, type FilesBesideGit } from "./beside-git/files-beside-git.ts";
import type { ExactWork } from "./exact-git.ts";
import { describeChanges } from "./file-changes.ts";
import { FolderStates, pathsWithin } from "./folder-states.ts";
import { changedFiles, entriesOf, treeWith, withoutSteps, type ChangeStep } from "./kept-changes.ts";
import { findKeptFiles, findLeftOutOfGit } from "./kept-files.ts";
import { isKeptByGit, readyRepository } from "./own-repository.ts";
import { SavedTrees, type AboutChange, type SavedTree } from "./saved-trees.ts";
import { changesBetween } from "./tree-changes.ts";

/** Those of the last month stay in any case. */
const mostRequests = 30;
const month = 30 * 24 * 60 * 60 * 1000;
const mostNamed = 10;
const longestTitle = 120;

/** What was begun and will be ended here. Whatever else stands there as begun was cut off, as by a kill. */
const atWork = new Set<string>();

type Request = Pick<AboutChange, "request" | "chat" | "title">;

interface NewChange extends Request {
  only?: readonly string[];
  /** What it may change elsewhere: files, and folders, which end with "/". */
  outside?: readonly string[];
}

/** A thing done for a request: one edit, one command, or that it was taken back. */
interface Step extends ChangeStep {
  /** Those that git doesn't keep. */
  beside: readonly BesideFile[];
  saved: SavedTree;
  about: AboutChange;
  at: number;
}

/**
 * What the studio changes in a project's folder, each time with the folder before and after. To take it back is to take it out of
 * the files as they stand by then: what others have written there since stays.
 */
export class ChangeStore {
  readonly #folder: string;
  readonly #saved: SavedTrees;
  readonly #states: FolderStates;
  readonly #beside: BesideChanges | undefined;

  /** Without `beside`, what git doesn't keep stays as a change leaves it. */
  constructor(folder: string, beside?: FilesBesideGit) {
    this.#folder = folder;
    this.#saved = new SavedTrees(folder);
    this.#states = new FolderStates(folder, this.#saved);
    this.#beside = beside && new BesideChanges(folder, beside, this.#saved);
  }

  /** Before the studio changes the folder, or `only` those files of it. Gives what ends it. */
  async begin({ only: named, outside, ...request }: NewChange): Promise<string> {
    // A link's text is written into the file that it leads to.
    const files = named?.map((path) => realNameIn(this.#folder, path).replaceAll(sep, "/"));
    await readyRepository(this.#folder);
    // "git push --mirror" would publish what stands in the repository.
    const kept = files && this.#beside ? await findLeftOutOfGit(this.#folder, files) : [];
    const only = files?.filter((path) => !kept.includes(path));
    // Else it would take in this change as well. One that stays does no harm.
    await this.#endCutOff().catch(() => {});
    const name = randomUUID();
    atWork.add(name);
    try {
      return await this.#states.inTurn(async (work) => {
        const { tree, notes } = await (only ? this.#states.keepFiles(work, only) : this.#states.keepAll(work));
        const leftOut = only ? kept : notes.leftOut;
        const hasOthers = !only || leftOut.length > 0;
        const [beside] = await Promise.all([hasOthers ? this.#beside?.begin({ leftOut, areSome: only !== undefined, outside }) : undefined, work.keepWritten()]);
        return this.#saved.save("begun", name, { tree, notes, about: { ...withShortTitle(request), ...(only && { only }), beside } });
      });
    } catch (error) {
      atWork.delete(name);
      throw error;
    }
  }

  /** Gives the files that have changed since. */
  async end(begun: string, tell: Tell = () => {}): Promise<string[]> {
    try {
      return await this.#states.inTurn(async (work) => {
        const saved = await this.#saved.list();
        const before = saved.find(({ shelf, name }) => shelf === "begun" && name === begun);
        if (!before?.about) return [];
        const files = await this.#keepSince(work, before, { about: before.about, saved, tell });
        await this.#saved.forget(before);
        // Copies that stay do no harm.
        await this.#beside?.tidyUp().catch(() => {});
        return files;
      });
    } finally {
      atWork.delete(begun);
    }
  }

  /** Those of the files that would come back if a change were taken back, and the folders of which all would. */
  async findKept(files: readonly string[]): Promise<string[]> {
    await readyRepository(this.#folder);
    return this.#states.inTurn(async () => {
      const { files: held, leftOut } = await findKeptFiles(this.#folder);
      const beside = await this.#beside?.keep(leftOut) ?? new Map<string, FileState | null>();
      const isSafe = (path: string) => held.has(path) || isKept(beside.get(path) ?? null);
      const known = [...held.keys(), ...beside.keys()];
      const within = (folder: string) => known.filter((path) => path.startsWith(folder));
      return files.filter((path) => (path.endsWith("/") ? within(path).length > 0 && within(path).every(isSafe) : isSafe(path)));
    });
  }

  /** For what the host does by itself. Where nothing can be kept, it is done all the same. */
  async during<Result>(change: Parameters<ChangeStore["begin"]>[0], work: () => Promise<Result>): Promise<Result> {
    const begun = await this.begin(change).catch(() => "");
    try {
      return await work();
    } finally {
      if (begun) await this.end(begun).catch(() => {});
    }
  }

  /** For work that began with a checkpoint. */
  async keepSince(tag: string, request: Request): Promise<string[]> {
    return this.#states.inTurn(async (work) => {
      const saved = await this.#saved.list();
      const before = saved.find(({ shelf, name }) => shelf === "checkpoints" && name === tag);
      return before ? this.#keepSince(work, before, { about: withShortTitle(request), saved }) : [];
    });
  }

  /** The newest first. */
  async list(): Promise<StudioChange[]> {
    if (!(await isKeptByGit(this.#folder))) return [];
    await this.#endCutOff();
    return changesOf(await this.#steps());
  }

  /** What was changed for a request, from how each file stood before to how it was left; or by its last step, as a model may read it. */
  async show(request: string, onlyLast = false): Promise<CheckpointFileChange[]> {
    const steps = (await this.#steps()).filter(({ about }) => about.request === request && about.isTakenBack === undefined).slice(0, onlyLast ? 1 : undefined);
    const newest = steps[0]?.commit;
    if (!newest) throw new Error("The change isn't kept any more.");
    return this.#states.inTurn(async (work) => {
      const [before, after] = [new Map<string, string | undefined>(), new Map<string, string | undefined>()];
      for (const { parent, commit, files } of steps) {
        const [old, made] = [await entriesOf(work.git, parent, files), await entriesOf(work.git, commit, files)];
        for (const path of files) {
          before.set(path, old.get(path));
          if (!after.has(path)) after.set(path, made.get(path));
        }
      }
      const [from, to] = [await treeWith(work, newest, before), await treeWith(work, newest, after)];
      return [...(await describeChanges(work.git, from, to, await changesBetween(work.git, from, to), onlyLast ? this.#folder : undefined)), ...describeBeside(steps.flatMap(({ beside }) => beside))];
    });
  }

  /**
   * Takes back all that was changed for a request, or brings it back if that was done already. `left` names the files in which others
   * have written in the same places since: these stay as they are.
   */
  async turnBack(request: string): Promise<TurnedChange> {
    return this.#states.inTurn(async (work) => {
      const steps = await this.#steps();
      const change = changesOf(steps).find((some) => some.request === request);
      if (!change) throw new Error("The change isn't kept any more.");
      const own = steps.filter(({ about }) => about.request === request);
      const turned = change.isTakenBack ? own.slice(0, 1) : own;
      const only = [...new Set(own.flatMap((step) => step.files))];
      const now = await this.#states.keepFiles(work, only);
      const { entries, left: stay } = await withoutSteps(work, now.tree, turned);
      const beside = await this.#beside?.prepareTurn(turned.map(({ saved }) => saved), work.place);
      const left = [...stay, ...beside?.left ?? []];
      if (entries.size === 0 && !beside?.count && left.length > 0) throw new Error(`Nothing was changed. ${describeFilesThatStay(left, mostNamed)}`);
      const tree = await treeWith(work, now.tree, entries);
      const wayBack = await changesBetween(work.git, now.tree, tree);
      const rightsBefore = await Promise.all(turned.map(({ saved }) => this.#saved.notesOf(saved)));
      const rights = [...rightsBefore.flatMap((notes) => notes.rights), ...now.notes.rights];
      const about = { request, chat: change.chat, title: change.title, only, beside: beside?.keepRecord(), isTakenBack: !change.isTakenBack };
      // It stands there before the first file changes: after a kill in between, it can be turned back as well.
      const { name, left: blocked } = await this.#states.replace(work, { now, wayBack, rights }, async () => (
        this.#save({ tree, rights, about, parent: await this.#saved.commit(now.tree) }, steps.map(({ saved }) => saved))
      ));
      const turnedBeside = beside?.carryOut() ?? { files: [], left: [] };
      // Brought back, it is as if nobody had taken it.
      if (change.isTakenBack) {
        const spare = (await this.#saved.list()).filter((saved) => saved.shelf === "changes" && [name, own[0]?.saved.name].includes(saved.name));
        await this.#forget(spare);
      }
      const files = wayBack.map(({ path }) => path).filter((path) => !blocked.includes(path));
      return { change: { ...change, isTakenBack: !change.isTakenBack }, files: [...files, ...turnedBeside.files], left: [...left, ...blocked, ...turnedBeside.left] };
    });
  }

  /** As when the studio was killed. It may be known how far that came, but not who has changed more since. */
  async #endCutOff(): Promise<void> {
    const begun = (await this.#saved.list()).filter(({ shelf, name }) => shelf === "begun" && !atWork.has(name));
    for (const { name } of begun) await this.end(name);
  }

  async #keepSince(work: ExactWork, before: SavedTree, { about: begun, saved, tell }: { about: AboutChange; saved: readonly SavedTree[]; tell?: Tell }): Promise<string[]> {
    const { git } = work;
    const { only } = begun;
    const held = only ? [] : namesIn(await git(["ls-tree", "-r", "-z", "--name-only", before.commit]));
    const [{ leftOut, rights }, now] = await Promise.all([
      this.#saved.notesOf(before), only ? this.#states.keepFiles(work, only) : this.#states.keepAll(work, held),
    ]);
    const since = saved.filter(({ shelf, createdAt }) => shelf === "changes" && createdAt >= before.createdAt);
    const beside = await this.#beside?.end(before, { leftOut: now.notes.leftOut, since, tell });
    const about = { ...begun, beside: beside?.record };
    const wasThere = pathsWithin(leftOut);
    const changes = await changesBetween(git, before.commit, now.tree);
    const own = changes.filter(({ path, change }) => only?.includes(path) ?? !(isOwnReport(path) || (change === "added" && wasThere(path))));
    const entries = new Map(own.map(({ path, ...change }) => [path, { from: change.change === "added" ? undefined : change.before, to: change.change === "removed" ? undefined : change.entry }]));
    // What was changed for others meanwhile belongs to them.
    let isShared = false;
    for (const other of since.toReversed()) {
      const [old, made] = await Promise.all([other.parent, other.commit].map((tree) => entriesOf(git, tree, [...entries.keys()])));
      for (const [path, entry] of entries) {
        if (entry.from !== old?.get(path) || entry.from === made?.get(path)) continue;
        entry.from = made?.get(path);
        isShared = true;
      }
    }
    const files = [...entries].flatMap(([path, { from, to }]) => (from === to ? [] : [path]));
    if (files.length === 0 && !beside) return [];
    const isWhole = !isShared && own.length === changes.length;
    const tree = isShared ? await treeWith(work, before.commit, new Map([...entries].map(([path, { from }]) => [path, from]))) : undefined;
    const after = isWhole ? now.tree : await treeWith(work, tree ?? before.commit, new Map([...entries].map(([path, { to }]) => [path, to])));
    await work.keepWritten();
    const parent = tree ? await this.#saved.commit(tree) : before.commit;
    const isOfFiles = new Set(files);
    await this.#save({ tree: after, parent, about, rights: [...rights, ...now.notes.rights].filter(([path]) => isOfFiles.has(path)) }, saved);
    return [...files, ...(beside?.files ?? [])];
  }

  /** `known` is what was there before: each gets a later time than the last, by which they are told apart. */
  async #save({ tree, parent, rights, about }: { tree: string; parent: string; rights: [string, number][]; about: AboutChange }, known: readonly SavedTree[]): Promise<string> {
    const changes = known.filter(({ shelf }) => shelf === "changes").toSorted((one, other) => timeOf(other) - timeOf(one));
    const time = Math.max(Date.now(), changes[0] ? timeOf(changes[0]) + 1 : 0);
    const name = await this.#saved.save("changes", String(time), { tree, notes: { leftOut: [], rights }, about, parent });
    const requests = [about.request, ...new Set(changes.map((change) => change.about?.request))];
    const isRecent = new Set([...requests.slice(0, mostRequests), ...changes.filter((change) => timeOf(change) > time - month).map((change) => change.about?.request)]);
    await this.#forget(changes.filter((change) => !isRecent.has(change.about?.request)));
    return name;
  }

  /** One that stays does no harm. */
  async #forget(some: readonly SavedTree[]): Promise<void> {
    await Promise.all(some.map((saved) => this.#saved.forget(saved).catch(() => {})));
  }

  /** The newest first. */
  async #steps(): Promise<Step[]> {
    const saved = (await this.#saved.list()).filter(({ shelf }) => shelf === "changes");
    const files = await changedFiles(this.#folder, saved.map(({ commit }) => commit));
    return saved
      .flatMap((one) => (one.about ? [{ saved: one, about: one.about, commit: one.commit, parent: one.parent, files: files.get(one.commit) ?? [], beside: this.#beside?.of(one) ?? [], at: timeOf(one) }] : []))
      .toSorted((one, other) => other.at - one.at);
  }
}

/** Its name, which may end with a number where two had the same. */
function timeOf({ name }: SavedTree): number {
  return Number.parseInt(name);
}

/** By requests, the one that was worked on last comes first. */
function changesOf(steps: readonly Step[]): StudioChange[] {
  const requests = [...new Set(steps.map(({ about }) => about.request))];
  return requests.flatMap((asked) => {
    const own = steps.filter(({ about }) => about.request === asked);
    const [newest] = own;
    const work = own.find(({ about }) => about.isTakenBack === undefined);
    if (!newest || !work) return [];
    const { request, chat, title } = newest.about;
    const files = [...new Set(own.flatMap((step) => [...step.files, ...step.beside.map(([path]) => path)]))].toSorted();
    return [{ request, chat, title, files, at: work.at, isTakenBack: newest.about.isTakenBack === true }];
  }).toSorted((one, other) => other.at - one.at);
}

function withShortTitle({ request, chat, title }: Request): Request {
  return { request, chat, title: shorten(oneLine(hideSpokenSecrets(firstCharacters(title, 4 * longestTitle))), longestTitle) };
}

/** A change was begun for somebody who is gone, and nobody else will end it. */
export function letGoOfChange(begun: string): void {
  atWork.delete(begun);
}
