import { createHash, randomUUID } from "node:crypto";
import { constants, copyFileSync, linkSync, lstatSync, mkdirSync, readdirSync, readFileSync, readlinkSync, rmSync, symlinkSync, type Stats } from "node:fs";
import { dirname, join } from "node:path";
import { reasonOf } from "#common/text/reason-of.ts";
import { someNames } from "#common/text/some-names.ts";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { keepNotice } from "../data/data-notice.ts";
import { readIfThere } from "../data/kept-record.ts";
import { look } from "./kept-files.ts";
import { moveFile, putBack, removeEmptyFolders } from "./put-back.ts";
import type { TreeChange } from "./tree-changes.ts";

const mostNamed = 5;
const journalName = "journal.json";

type FileChange = Pick<TreeChange, "path" | "change">;

interface Journal {
  folder: string;
  /** What stands there afterwards, by its hash; null for nothing. */
  files: { path: string; after: string | null }[];
  /** What else has begun, for who has to take it back. */
  note: unknown;
}

interface WholeChange {
  folder: string;
  changes: readonly FileChange[];
  /** The files as they stood when it was found that they may change. */
  saved: ReadonlyMap<string, Stats>;
}

/** What was interrupted beside the files: gives whether all of it is done, and takes it back otherwise. */
export type FinishInterrupted = (folder: string, note: unknown) => Promise<boolean>;

/**
 * Changes of many files of the owner's that happen as a whole: where one fails, the others are taken back, and what a kill
 * interrupts is taken back at the next start.
 */
export class WholeChanges {
  readonly #place: string;

  constructor(dataFolder: string) {
    this.#place = join(dataFolder, "whole-changes");
  }

  /** `work` writes what is new into the folder `ready`, by the files' paths, and then calls `carryOut`. `place` is free for its use. */
  async make<Result>(work: (change: { place: string; ready: string; carryOut: CarryOut }) => Promise<Result>): Promise<Result> {
    const place = join(this.#place, randomUUID());
    mkdirSync(place, { recursive: true });
    try {
      return await work({ place, ready: join(place, "new"), carryOut: (change, more) => carryOut(place, change, more) });
    } finally {
      // It is still there where something couldn't be taken back: the next start tries again.
      if (!look(join(place, journalName))) rmSync(place, { recursive: true, force: true });
    }
  }

  async takeBackInterrupted(finish: FinishInterrupted): Promise<void> {
    for (const name of readNames(this.#place)) {
      const place = join(this.#place, name);
      try {
        const journal = readJournal(place);
        if (journal && !(await finish(journal.folder, journal.note))) takeBack(place, journal);
        rmSync(place, { recursive: true, force: true });
      } catch (error) {
        console.error("[DaraVor Host] A change of files that was interrupted could not be taken back", error);
        const kept = `What stood there before is kept in ${join(place, "old")}.`;
        keepNotice(dirname(this.#place), `A change of files was interrupted, and could not be taken back: ${reasonOf(error)} ${kept}`);
      }
    }
  }
}

/** `complete` is part of the change: where it fails, the files are as before. */
type CarryOut = (change: WholeChange, more?: { note?: unknown; complete?: () => Promise<void> }) => Promise<void>;

async function carryOut(place: string, { folder, changes, saved }: WholeChange, { note, complete }: Parameters<CarryOut>[1] = {}): Promise<void> {
  const ready = join(place, "new");
  for (const { path } of changes) if (saved.has(path)) keepFile(join(folder, path), join(place, "old", path));
  const files = changes.map(({ path, change }) => ({ path, after: change === "removed" ? null : hashOf(join(ready, path)) }));
  const journal: Journal = { folder, files, note };
  writeFileAtomically(join(place, journalName), JSON.stringify(journal));
  try {
    const left = await putBack(folder, ready, changes, saved);
    if (left.length > 0) throw new Error(`Nothing was changed: something else was written to ${someNames(left, mostNamed)} just now.`);
    await complete?.();
  } catch (error) {
    takeBack(place, journal);
    rmSync(join(place, journalName));
    throw error;
  }
  rmSync(join(place, journalName));
}

/** What somebody has changed since then stays. */
function takeBack(place: string, { folder, files }: Journal): void {
  const failed: string[] = [];
  // Where a file has taken the place of a folder, it has to go first.
  const broughtFirst = files.toSorted((one, other) => Number(one.after === null) - Number(other.after === null));
  for (const { path, after } of broughtFirst) {
    const [target, old] = [join(folder, path), join(place, "old", path)];
    try {
      if (hashOf(target) !== after) continue;
      if (look(old)) {
        mkdirSync(dirname(target), { recursive: true });
        moveFile(old, target);
      } else if (after !== null) {
        rmSync(target, { force: true });
        removeEmptyFolders(folder, path);
      }
    } catch (error) {
      failed.push(`${path} (${reasonOf(error)})`);
    }
  }
  if (failed.length > 0) throw new Error(`These files could not be put back: ${failed.join(", ")}`);
}

/** Null where nothing had begun to change. */
function readJournal(place: string): Journal | null {
  const text = readIfThere(join(place, journalName));
  return text === null ? null : (JSON.parse(text) as Journal);
}

/** What replaces the file leaves it as it is under its other name. */
function keepFile(path: string, kept: string): void {
  mkdirSync(dirname(kept), { recursive: true });
  if (lstatSync(path).isSymbolicLink()) return symlinkSync(readlinkSync(path), kept);
  try {
    linkSync(path, kept);
  } catch {
    // On another disk, or on one without links.
    copyFileSync(path, kept, constants.COPYFILE_FICLONE);
  }
}

/** Null where nothing stands. */
function hashOf(path: string): string | null {
  const file = look(path);
  if (!file) return null;
  const content = file.isSymbolicLink() ? `link to ${readlinkSync(path)}` : file.isFile() ? readFileSync(path) : "no file";
  return createHash("sha256").update(content).digest("hex");
}

function readNames(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}
