import type { CheckpointFileChange } from "#common/operations/checkpoint-operations.ts";
import { someNames } from "#common/text/some-names.ts";
import type { SavedTree, SavedTrees } from "../saved-trees.ts";
import type { BesideFile } from "./beside-records.ts";
import { isSameContent, type FileState } from "./file-state.ts";
import type { FilesBesideGit, PlacesBesideGit } from "./files-beside-git.ts";
import { TurnedFiles } from "./turned-files.ts";

/** Where the studio's own folder couldn't take one. What git keeps can be taken back all the same. */
const noRecord = "none";
const mostNamed = 10;
const month = 30 * 24 * 60 * 60 * 1000;

/** Hears of files that can't be put back. */
export type Tell = (sentence: string) => void;

interface End {
  /** What git doesn't keep by now. */
  leftOut: readonly string[];
  /** The changes that have ended since this one began. */
  since: readonly SavedTree[];
  tell?: Tell;
}

/** What the studio changes of files that git doesn't keep. Each change in git names its record of them. */
export class BesideChanges {
  readonly #folder: string;
  readonly #files: FilesBesideGit;
  readonly #saved: SavedTrees;

  constructor(folder: string, files: FilesBesideGit, saved: SavedTrees) {
    this.#folder = folder;
    this.#files = files;
    this.#saved = saved;
  }

  keep(leftOut: readonly string[]): Promise<ReadonlyMap<string, FileState | null>> {
    return this.#files.keep({ leftOut });
  }

  begin(places: PlacesBesideGit): Promise<string> {
    return this.#files.begin(places).catch(() => noRecord);
  }

  async end(before: SavedTree, { leftOut, since, tell = () => {} }: End): Promise<{ record: string; files: string[] } | undefined> {
    const begun = before.shelf === "checkpoints" ? this.#files.records.nameFor(before.name) : before.about?.beside;
    if (!begun) return undefined;
    const ended = begun === noRecord ? null : await this.#files.end(begun, leftOut).catch(() => null);
    if (!ended) tell("What git ignores couldn't be kept, so changes of it can't be taken back.");
    if (ended && ended.lost.length > 0) tell(`These files have changed and can't be taken back, for the studio has no copy of them: ${someNames(ended.lost, mostNamed)}`);
    // What was changed for others meanwhile belongs to them.
    const others = since.flatMap((saved) => this.of(saved));
    const own = (ended?.files ?? []).filter(([path, , after = null]) => !others.some(([name, , made = null]) => name === path && isSameContent(after, made)));
    return own.length > 0 ? { record: this.#files.records.write(own), files: own.map(([path]) => path) } : undefined;
  }

  of({ about }: SavedTree): readonly BesideFile[] {
    return about?.beside ? this.#files.records.read(about.beside) : [];
  }

  /** The newest change comes first. `place` is free for its use, on the disk of the folder. */
  prepareTurn(changes: readonly SavedTree[], place: string): Promise<TurnedFiles> {
    const steps = changes.flatMap((saved) => (saved.about?.beside ? [{ record: saved.about.beside, files: this.of(saved) }] : []));
    return TurnedFiles.prepare(this.#files, { folder: this.#folder, steps, place });
  }

  /** Copies go with the changes that need them. */
  async tidyUp(): Promise<void> {
    const { records } = this.#files;
    const saved = await this.#saved.list();
    // A coding program may still be at work since one of these.
    const recent = saved.filter(({ shelf, createdAt }) => shelf === "checkpoints" && createdAt > Date.now() - month);
    records.tidyUp(new Set([...saved.flatMap(({ about }) => about?.beside ?? []), ...recent.map(({ name }) => records.nameFor(name))]));
  }
}

/** Without their text, which may be a secret. The newest step comes first. */
export function describeBeside(files: readonly BesideFile[]): CheckpointFileChange[] {
  return [...new Set(files.map(([path]) => path))].flatMap((filePath) => {
    const own = files.filter(([path]) => path === filePath);
    const [before = null, after = null] = [own.at(-1)?.[1], own[0]?.[2]];
    return isSameContent(before, after) ? [] : [{ filePath, change: before ? (after ? "changed" : "removed") : "added", patch: "" }];
  });
}
