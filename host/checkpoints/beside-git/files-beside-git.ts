import { statfs } from "node:fs/promises";
import { homedir } from "node:os";
import { join, relative, resolve, sep } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { BesideRecords, type BesideFile } from "./beside-records.ts";
import { FileCopies } from "./file-copies.ts";
import { isFolder, isSameContent, isUntouched, sizeOf, standingAt, type FileState } from "./file-state.ts";
import { filesDirectlyIn, findFiles } from "./found-files.ts";

/** A command waits for the copies. What has none by then gets it before the next one. */
const patienceMs = 1000;
/** The system may ask the owner for it first. */
const keyPatienceMs = 3000;
const atOnce = 16;
const mostBytes = 1_000_000_000;
const largestShareOfRoom = 0.1;

/** No second command waits for a key that the system doesn't give. */
const unanswered = new WeakSet<() => Promise<Buffer>>();

export interface PlacesBesideGit {
  /** All that git doesn't keep in the folder, or some files of it. */
  leftOut: readonly string[];
  areSome?: boolean;
  /** Files elsewhere, as seen from the folder. With "/" at the end, all that lies there; with "/*", what lies there directly. */
  outside?: readonly string[];
}

interface FilesBesideGitOptions {
  dataFolder: string;
  /** Seals the copies. */
  getKey: () => Promise<Buffer>;
}

/**
 * What git doesn't keep of a project and nothing can make anew, such as ".env", a database or a signed contract: it has copies in the
 * studio's own folder, so that no push takes them along.
 */
export class FilesBesideGit {
  readonly records: BesideRecords;
  readonly #folder: string;
  readonly #getKey: () => Promise<Buffer>;

  constructor(folder: string, { dataFolder, getKey }: FilesBesideGitOptions) {
    this.#folder = folder;
    this.#getKey = getKey;
    this.records = new BesideRecords(dataFolder, folder);
  }

  /** Null where the key for them can't be had. */
  async copies(record?: string): Promise<FileCopies | null> {
    const patience = unanswered.has(this.#getKey) ? 0 : keyPatienceMs;
    const key = await Promise.race([this.#getKey().catch(() => null), pause(patience, null, { ref: false })]);
    if (key) unanswered.delete(this.#getKey);
    else unanswered.add(this.#getKey);
    return key && new FileCopies(this.records.copiesFor(record), key);
  }

  /** Before a change. Gives the record by which it ends. */
  async begin(places: PlacesBesideGit, record?: string): Promise<string> {
    const states = await this.keep(places);
    return this.records.write([...states], record);
  }

  /** How the files stand. Those with copies can be put back. */
  async keep({ leftOut, areSome = false, outside = [] }: PlacesBesideGit): Promise<ReadonlyMap<string, FileState | null>> {
    const copies = await this.copies();
    const last = new Map(this.records.readLatest().map(([path, state]) => [path, state]));
    const own = findFiles(this.#folder, leftOut, { areNamed: areSome });
    const elsewhere = outside.flatMap((path) => this.#filesMeantBy(path)).map((path) => ({ path: this.#seenFromFolder(path), isWhole: path.endsWith("/") })).filter(({ path }) => path.startsWith(".."));
    const others = findFiles(this.#folder, elsewhere.filter(({ path, isWhole }) => isWhole || !isFolder(this.#standing(path))).map(({ path }) => path), { areNamed: true });
    const named = [...(areSome ? leftOut : []), ...elsewhere.flatMap(({ path, isWhole }) => (isWhole ? [] : path))];
    const states = new Map<string, FileState | null>(named.filter((path) => !this.#standing(path)).map((path) => [path, null]));
    for (const path of [...own.leftOut, ...others.leftOut, ...own.files, ...others.files]) {
      const standing = this.#standing(path);
      const known = last.get(path);
      states.set(path, known && isKept(known) && isUntouched(known, standing) ? known : standing);
    }
    if (copies) await this.#copyNew(copies, states);
    this.records.writeLatest([...(areSome ? new Map([...last, ...states]) : states)]);
    return states;
  }

  /** After it, with what git doesn't keep by now. `lost` can't be put back, for it had no copy. */
  async end(record: string, leftOut: readonly string[] = []): Promise<{ files: BesideFile[]; lost: string[] }> {
    const [files, lost]: [BesideFile[], string[]] = [[], []];
    const copies = await this.copies();
    const known = this.records.read(record);
    for (const [path, before] of [...known, ...this.#findRenamed(known, leftOut)]) {
      const now = this.#standing(path);
      if (isUntouched(before, now)) continue;
      const canBePutBack = copies && (!before || isKept(before));
      const after = canBePutBack ? await copies.sign(join(this.#folder, path), now).catch(() => now) : now;
      if (!canBePutBack) lost.push(path);
      else if (!isSameContent(before, after) && !hasOnlyGrown(path, before, after)) files.push([path, before, after]);
    }
    return { files, lost };
  }

  /** The new names of files. Else these would stand there twice once their change is taken back. */
  #findRenamed(known: readonly BesideFile[], leftOut: readonly string[]): BesideFile[] {
    const gone = new Set(known.flatMap(([path, before]) => (before?.[0] && !this.#standing(path) ? [before[0].inode] : [])));
    if (gone.size === 0) return [];
    const names = new Set(known.map(([path]) => path));
    return findFiles(this.#folder, leftOut).files
      .filter((path) => !names.has(path) && gone.has(this.#standing(path)?.[0]?.inode ?? 0))
      .map((path) => [path, null]);
  }

  #filesMeantBy(path: string): string[] {
    const folder = /^(.+)\/\*$/.exec(path)?.[1];
    return folder === undefined ? [path] : filesDirectlyIn(join(this.#folder, this.#seenFromFolder(folder))).map((name) => `${folder}/${name}`);
  }

  /** "~/books" and "/home/ana/books" may be "../books". */
  #seenFromFolder(path: string): string {
    return relative(this.#folder, resolve(this.#folder, path.replace(/^(?:~|\$HOME)(?=\/)/, homedir()))).replaceAll(sep, "/");
  }

  #standing(path: string): FileState | null {
    return standingAt(join(this.#folder, path));
  }

  /** The smallest first: a film may be too much, and a contract beside it is not. */
  async #copyNew(copies: FileCopies, states: Map<string, FileState | null>): Promise<void> {
    const wanted = [...states].flatMap(([path, state]) => (state && !isFolder(state) && !isKept(state) ? [{ path, size: sizeOf(state) }] : []));
    if (wanted.length === 0) return;
    const { bavail, bsize } = await statfs(this.records.copiesFor());
    let room = Math.min(mostBytes, bavail * bsize * largestShareOfRoom);
    const fitting = wanted.toSorted((one, other) => one.size - other.size).filter(({ size }) => (room -= size) >= 0);
    const end = performance.now() + patienceMs;
    const made: string[] = [];
    for (let start = 0; start < fitting.length && performance.now() < end; start += atOnce) {
      await Promise.all(fitting.slice(start, start + atOnce).map(async ({ path }) => {
        // Without a copy, it is told that it can't be put back.
        const kept = await copies.keep(join(this.#folder, path)).catch(() => null);
        if (!kept) return;
        states.set(path, kept);
        made.push(...kept.flatMap(({ copy = [] }) => copy));
      }));
    }
    void copies.writeThrough(made).catch(() => {});
  }
}

export function isKept(state: FileState | null): boolean {
  return state !== null && state.every(({ copy }) => copy !== undefined);
}

/** What a program notes of its own work. Nothing of it is lost. */
function hasOnlyGrown(path: string, before: FileState | null, after: FileState | null): boolean {
  return path.endsWith(".log") && before !== null && after !== null && sizeOf(after) >= sizeOf(before);
}
