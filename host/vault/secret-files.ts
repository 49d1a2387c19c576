import { readdir } from "node:fs/promises";
import { basename, join } from "node:path";
import { isEnvFile } from "#common/projects/env-files.ts";
import { WatchedTree } from "../atlas/changes/watched-tree.ts";
import { madeFolders } from "../coder/repo-files.ts";

const keyFile = /^(?:id_\w+|.+\.(?:pem|key))$/;
const example = /\.(?:dist|example|pub|sample|template)$/i;
/** Enough for "apps/shop/.env", and quick in a large project. */
const deepest = 3;

/** The files of one project that may hold secrets. */
export class SecretFiles {
  readonly #folder: string;
  readonly #tree: WatchedTree;
  readonly #changed = new Set<string>();

  constructor(folder: string) {
    this.#folder = folder;
    this.#tree = new WatchedTree(folder, { deepest, isLeftOut: (name) => madeFolders.has(name), onChange: (path) => this.#note(path) });
  }

  /** Those that are new or may have changed since the last time. */
  async findChanged(): Promise<string[]> {
    for await (const { path, entries } of this.#tree.readChanged()) {
      for (const entry of entries) if (!entry.isDirectory()) this.#note(join(path, entry.name));
    }
    const changed = [...this.#changed];
    this.#changed.clear();
    return changed;
  }

  close(): void {
    this.#tree.close();
  }

  #note(path: string): void {
    if (mayHoldSecrets(basename(path))) this.#changed.add(join(this.#folder, path));
  }
}

/** In one folder alone, as in `~/.ssh`. */
export async function secretFilesIn(folder: string): Promise<string[]> {
  return (await readdir(folder).catch(() => [])).filter(mayHoldSecrets).map((name) => join(folder, name));
}

function mayHoldSecrets(name: string): boolean {
  return !example.test(name) && (isEnvFile(name) || keyFile.test(name));
}
