import { readdirSync, watch, type Dirent, type FSWatcher } from "node:fs";
import { basename, join, posix } from "node:path";
import { setImmediate as rest } from "node:timers/promises";

/** Then whoever else waits for the host has his turn. */
const longestWorkMs = 5;
let restedAt = 0;

interface TreeOptions {
  /** Such a folder or file is as good as not there. */
  isLeftOut: (name: string) => boolean;
  /** How far below the top the last folders lie that count. */
  deepest?: number;
  /** A file that came, went or was written, or a folder that came or went; by its path in the tree. */
  onChange: (path: string) => void;
}

/**
 * Watches a folder and all that lie in it, each by itself: watching one with all that is in it would include the packages.
 * After the first look, only folders in which something came or went are read. Paths are those in the tree; "" is its top.
 */
export class WatchedTree {
  readonly #top: string;
  readonly #options: TreeOptions;
  readonly #watchers = new Map<string, FSWatcher>();
  readonly #unread = new Set([""]);
  /** They are read each time. */
  readonly #unwatched = new Set<string>();
  #hasRunOut = false;
  #isClosed = false;

  constructor(top: string, options: TreeOptions) {
    this.#top = top;
    this.#options = options;
    this.#watch("");
  }

  /** Whether the system had no watchers left for some of the folders. */
  get hasRunOut(): boolean {
    return this.#hasRunOut;
  }

  /**
   * What lies in the folders that are new, or in which something may have come or gone. They are read at once, one by one:
   * for so small a work, waiting for the system takes five times as much of the processor.
   */
  async *readChanged(): AsyncGenerator<{ path: string; entries: Dirent[] }> {
    for (const path of this.#unwatched) this.#unread.add(path);
    // Those that come to light meanwhile are read as well.
    for (const path of this.#unread) {
      if (performance.now() - restedAt > longestWorkMs) {
        await rest();
        restedAt = performance.now();
      }
      if (this.#isClosed) return;
      this.#unread.delete(path);
      yield { path, entries: this.#read(path) };
    }
  }

  close(): void {
    this.#isClosed = true;
    this.#forget("");
  }

  #read(path: string): Dirent[] {
    // Whatever comes after this is told.
    if (!this.#watchers.has(path)) this.#watch(path);
    const entries = entriesOf(join(this.#top, path));
    const depth = path === "" ? 0 : path.split("/").length;
    if (depth === this.#options.deepest) return entries;
    for (const entry of entries) {
      if (!entry.isDirectory() || this.#options.isLeftOut(entry.name)) continue;
      const folder = posix.join(path, entry.name);
      if (!this.#watchers.has(folder)) this.#unread.add(folder);
    }
    return entries;
  }

  #watch(path: string): void {
    this.#unwatched.delete(path);
    try {
      // A host that wants to end waits for none of them.
      const watcher = watch(join(this.#top, path), { persistent: false }, (kind, name) => this.#note(path, kind, name));
      watcher.on("error", () => this.#lose(path));
      this.#watchers.set(path, watcher);
    } catch (error) {
      const isGone = (error as NodeJS.ErrnoException).code === "ENOENT";
      this.#hasRunOut ||= !isGone;
      // The top may come back.
      if (!isGone || path === "") this.#unwatched.add(path);
    }
  }

  #note(path: string, kind: string, name: string | null): void {
    if (name === null) return void this.#unread.add(path);
    // The top tells of its own end under its own name.
    if (path === "" && kind === "rename" && name === basename(this.#top)) this.#lose("");
    if (this.#options.isLeftOut(name)) return;
    const changed = posix.join(path, name);
    if (kind === "rename") {
      // A folder that comes again under its old name is another one.
      this.#forget(changed);
      this.#unread.add(path);
    }
    this.#options.onChange(changed);
  }

  #lose(path: string): void {
    this.#forget(path);
    this.#unread.add(path);
  }

  #forget(path: string): void {
    const known = [this.#watchers, this.#unwatched, this.#unread];
    // Most of what comes and goes is a file.
    if (!known.some((folders) => folders.has(path))) return;
    for (const folder of known.flatMap((folders) => [...folders.keys()])) {
      if (path !== "" && folder !== path && !folder.startsWith(`${path}/`)) continue;
      this.#watchers.get(folder)?.close();
      this.#watchers.delete(folder);
      this.#unwatched.delete(folder);
      this.#unread.delete(folder);
    }
  }
}

function entriesOf(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}
