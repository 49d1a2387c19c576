import { watch, type FSWatcher } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { isEnvFile } from "#common/projects/env-files.ts";
import { madeFolders } from "../coder/repo-files.ts";

const keyFile = /^(?:id_\w+|.+\.(?:pem|key))$/;
const example = /\.(?:dist|example|pub|sample|template)$/i;
/** Deep enough for "apps/shop/.env", and quick in a large project. */
const deepest = 3;

interface Watched {
  depth: number;
  /** None where the system has no watchers left: such a folder is read each time. */
  watcher?: FSWatcher;
}

/** The files of one project that may hold secrets. After the first look, only folders in which something has changed are read. */
export class SecretFiles {
  readonly #folders = new Map<string, Watched>();
  readonly #changed = new Set<string>();

  constructor(folder: string) {
    this.#watch(folder, 0);
    this.#changed.add(folder);
  }

  /** Those that are new or may have changed since the last time. */
  async findChanged(): Promise<string[]> {
    const folders = [...this.#folders].flatMap(([path, { watcher }]) => (watcher && !this.#changed.has(path) ? [] : path));
    this.#changed.clear();
    return (await Promise.all(folders.map((path) => this.#read(path)))).flat();
  }

  close(): void {
    for (const path of this.#folders.keys()) this.#forget(path);
  }

  async #read(path: string): Promise<string[]> {
    const depth = this.#folders.get(path)?.depth ?? deepest;
    const entries = await readdir(path, { withFileTypes: true }).catch(() => []);
    const files = entries.filter((entry) => !entry.isDirectory() && mayHoldSecrets(entry.name)).map(({ name }) => join(path, name));
    const unknown = entries.filter((entry) => depth < deepest && entry.isDirectory() && !madeFolders.has(entry.name))
      .map(({ name }) => join(path, name)).filter((folder) => !this.#folders.has(folder));
    for (const folder of unknown) this.#watch(folder, depth + 1);
    return [...files, ...(await Promise.all(unknown.map((folder) => this.#read(folder)))).flat()];
  }

  #watch(path: string, depth: number): void {
    const watched: Watched = { depth };
    this.#folders.set(path, watched);
    try {
      // A host that wants to end waits for none of them.
      watched.watcher = watch(path, { persistent: false }, (kind, name) => {
        if (kind === "change" && name !== null && !mayHoldSecrets(name)) return;
        // A folder that comes again under its old name is another one.
        if (kind === "rename" && name !== null) this.#forget(join(path, name));
        this.#changed.add(path);
      });
      watched.watcher.on("error", () => delete watched.watcher);
    } catch {
      // It's gone, or read each time.
    }
  }

  #forget(path: string): void {
    if (!this.#folders.has(path)) return;
    for (const [folder, { watcher }] of this.#folders) {
      if (folder !== path && !folder.startsWith(join(path, "/"))) continue;
      watcher?.close();
      this.#folders.delete(folder);
      this.#changed.delete(folder);
    }
  }
}

/** In one folder alone, as in `~/.ssh`. */
export async function secretFilesIn(folder: string): Promise<string[]> {
  return (await readdir(folder).catch(() => [])).filter(mayHoldSecrets).map((name) => join(folder, name));
}

function mayHoldSecrets(name: string): boolean {
  return !example.test(name) && (isEnvFile(name) || keyFile.test(name));
}
