import { basename } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { fileTimes, madeFolders } from "../../coder/repo-files.ts";
import { unfinishedFile } from "../../data/atomic-file.ts";
import { WatchedTree } from "./watched-tree.ts";

const gatheringMs = 250;
const longestWaitMs = 1_500;
const lookMs = 1_500;
/** By then the system has told of what was written before. */
const arrivalMs = 30;
/** Programs write them all the time, and they tell nothing of an app. Of a tool's settings, some write a copy at each start. */
const passing = /(?:\.(?:log|tmp|temp|swp|swx|lock|pid|tsbuildinfo)|\.timestamp-\d+(?:-\w+)?\.mjs|\.bundled_\w+\.[cm]?js|-journal|-wal|-shm|~|\.DS_Store)$|(?:^|\/)\.#[^/]*$/;
/** Where programs put whole sites that they have made. */
const madeSites = new Set(["_site", ".astro", ".output", ".angular", ".parcel-cache", ".docusaurus", ".wrangler"]);

/** With the path of each file, and when it has changed. Of a folder that came or went, there may be its own alone. */
export type FileChanges = ReadonlyMap<string, number>;

/** Tells of changes in a project's folder, but for those in folders that tools fill. */
export class WatchedFolder {
  readonly #folder: string;
  readonly #onChange: (changes: FileChanges) => void | Promise<void>;
  readonly #tree: WatchedTree;
  #telling: NodeJS.Timeout | undefined;
  #changes = new Map<string, number>();
  #firstAt = 0;
  /** Where the system has no watchers left: what stood there at the last look. */
  #looked: Promise<ReadonlyMap<string, number>> | undefined;
  #looking: NodeJS.Timeout | undefined;
  #isClosed = false;

  constructor(folder: string, onChange: (changes: FileChanges) => void | Promise<void>) {
    this.#folder = folder;
    this.#onChange = onChange;
    const isLeftOut = (name: string) => madeFolders.has(name) || madeSites.has(name);
    this.#tree = new WatchedTree(folder, { isLeftOut, onChange: (path) => this.#note(path) });
    void this.#watchAll();
  }

  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#telling);
    clearTimeout(this.#looking);
    this.#tree.close();
  }

  /** Ends when all that was written before has been told of. */
  async settle(): Promise<void> {
    await pause(arrivalMs);
    if (this.#looked) await this.#look();
    if (this.#telling) await this.#tell();
  }

  async #watchAll(): Promise<void> {
    for await (const _folder of this.#tree.readChanged());
    if (this.#tree.hasRunOut && !this.#looked) void this.#look();
  }

  async #look(): Promise<void> {
    clearTimeout(this.#looking);
    const startedAt = performance.now();
    const before = this.#looked;
    this.#looked = fileTimes(this.#folder);
    const [old, now] = [await before, await this.#looked];
    for (const path of old ? new Set([...old.keys(), ...now.keys()]) : []) {
      if (old?.get(path) !== now.get(path)) this.#note(path);
    }
    if (this.#isClosed) return;
    clearTimeout(this.#looking);
    this.#looking = setTimeout(() => void this.#look(), Math.max(lookMs, 10 * (performance.now() - startedAt))).unref();
  }

  #note(path: string): void {
    if (this.#isClosed || passing.test(path) || unfinishedFile.test(basename(path))) return;
    const now = Date.now();
    if (!this.#telling) this.#firstAt = now;
    this.#changes.set(path, now);
    clearTimeout(this.#telling);
    this.#telling = setTimeout(() => void this.#tell(), Math.min(gatheringMs, Math.max(0, this.#firstAt + longestWaitMs - now))).unref();
  }

  async #tell(): Promise<void> {
    clearTimeout(this.#telling);
    this.#telling = undefined;
    const changes = this.#changes;
    this.#changes = new Map();
    // A new folder may be full already.
    await this.#watchAll();
    if (!this.#isClosed) await this.#onChange(changes);
  }
}
