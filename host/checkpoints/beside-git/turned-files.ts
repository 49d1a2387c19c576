import { mkdirSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import { realFolders } from "../kept-files.ts";
import { moveFile, removeEmptyFolders } from "../put-back.ts";
import type { BesideFile } from "./beside-records.ts";
import type { FileCopies } from "./file-copies.ts";
import { besideDatabase, isFolder, isSameContent, isUntouched, standingAt, type FileState } from "./file-state.ts";
import { isKept, type FilesBesideGit } from "./files-beside-git.ts";

/** What a step has changed, and the record that tells of it. */
interface BesideStep {
  record: string;
  files: readonly BesideFile[];
}

interface Turn {
  path: string;
  now: FileState | null;
  next: FileState | null;
  /** Where it lies ready. */
  ready: string;
}

/** What some steps, the newest first, have changed beside git, on its way back. Until `carryOut`, no file has changed. */
export class TurnedFiles {
  readonly left: string[] = [];
  readonly #folder: string;
  readonly #beside: FilesBesideGit;
  readonly #turns: Turn[] = [];

  private constructor(folder: string, beside: FilesBesideGit) {
    this.#folder = folder;
    this.#beside = beside;
  }

  /** `place` is free for its use, on the disk of the folder. */
  static async prepare(beside: FilesBesideGit, { folder, steps, place }: { folder: string; steps: readonly BesideStep[]; place: string }): Promise<TurnedFiles> {
    const turned = new TurnedFiles(folder, beside);
    const paths = [...new Set(steps.flatMap(({ files }) => files.map(([path]) => path)))];
    if (paths.length === 0) return turned;
    const copies = await beside.copies();
    const standing = await beside.keep({ leftOut: paths, areSome: true });
    for (const [index, path] of paths.entries()) {
      const found = standing.get(path) ?? standingAt(join(folder, path));
      const now = isKept(found) ? found : (await copies?.sign(join(folder, path), found)) ?? null;
      let next = now;
      let from = "";
      let isOthers = !copies || (now !== null && !isFolder(now) && !isKept(now));
      const own = steps.flatMap(({ record, files }) => files.filter(([name]) => name === path).map(([, before, after = null]) => ({ record, before, after })));
      for (const { record, before, after } of own) {
        if (isSameContent(next, after)) [next, from] = [before, record];
        else if (!isSameContent(next, before)) isOthers = true;
      }
      const ready = join(place, "beside", String(index));
      if (!isOthers && isSameContent(now, next)) continue;
      if (isOthers || !(await makeReady(next, ready, await beside.copies(from)))) turned.left.push(path);
      else turned.#turns.push({ path, now, next, ready });
    }
    return turned;
  }

  get count(): number {
    return this.#turns.length;
  }

  /** For the change that takes them back, and may be taken back itself. */
  keepRecord(): string | undefined {
    return this.#turns.length > 0 ? this.#beside.records.write(this.#turns.map(({ path, now, next }) => [path, now, next])) : undefined;
  }

  /** Gives the files that are other now, and those that stay. */
  carryOut(): Record<"files" | "left", string[]> {
    const isTurned = ({ path, now, next, ready }: Turn) => {
      try {
        return isUntouched(now, standingAt(join(this.#folder, path))) && this.#replace(path, next, ready);
      } catch {
        return false;
      }
    };
    const files = this.#turns.filter(isTurned).map(({ path }) => path);
    return { files, left: this.#turns.map(({ path }) => path).filter((path) => !files.includes(path)) };
  }

  #replace(path: string, next: FileState | null, ready: string): boolean {
    const target = join(this.#folder, path);
    // Elsewhere, he may have linked his own folders.
    if (!path.startsWith("..") && realFolders(this.#folder)(dirname(path)) === false) return false;
    mkdirSync(dirname(target), { recursive: true });
    // A newer "-wal" would be written into the older database.
    for (const end of besideDatabase) rmSync(target + end, { force: true });
    for (const { end } of next ?? []) moveFile(ready + end, target + end);
    if (!next) rmSync(target, { force: true });
    if (!next && !path.startsWith("..")) removeEmptyFolders(this.#folder, path);
    return true;
  }
}

/** False where the copy can't be opened any more. */
async function makeReady(state: FileState | null, ready: string, copies: FileCopies | null): Promise<boolean> {
  try {
    for (const part of state ?? []) await copies?.bring(part, ready + part.end);
    return copies !== null;
  } catch (error) {
    if (/^(?:ENOSPC|EDQUOT)$/.test(String((error as NodeJS.ErrnoException).code))) throw new Error("The disk is full.", { cause: error });
    return false;
  }
}
