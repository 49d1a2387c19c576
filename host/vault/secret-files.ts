import { readdir } from "node:fs/promises";
import { basename, join } from "node:path";
import { isEnvFile } from "#common/projects/env-files.ts";
import { isSettingsFile } from "#common/projects/secrets/secrets-in-file.ts";
import { WatchedTree } from "../atlas/changes/watched-tree.ts";
import { madeFolders } from "../coder/repo-files.ts";

const keyFile = /^(?:id_\w+|.+\.(?:pem|key))$/;
const example = /\.(?:dist|example|pub|sample|template)$/i;
/** Where git keeps the login to a server. No folder of its own is watched. */
const gitsSettings = ".git/config";
/** Enough for "apps/shop/.env", and quick in a large project. */
const deepest = 3;

/** The files of one project that may hold secrets. */
export class SecretFiles {
  readonly #tree: WatchedTree;
  readonly #changed = new Set<string>();

  constructor(folder: string) {
    this.#tree = new WatchedTree(folder, { deepest, isLeftOut: (name) => madeFolders.has(name), onChange: (path) => this.#note(path) });
  }

  /** Those that are new or may have changed since the last time, by their paths in the project. */
  async findChanged(): Promise<string[]> {
    for await (const { path, entries } of this.#tree.readChanged()) {
      for (const entry of entries) if (!entry.isDirectory()) this.#note(join(path, entry.name));
    }
    const changed = [gitsSettings, ...this.#changed];
    this.#changed.clear();
    return changed;
  }

  close(): void {
    this.#tree.close();
  }

  #note(path: string): void {
    if (mayHoldSecrets(basename(path))) this.#changed.add(path);
  }
}

/** In one folder alone, as in `~/.ssh`. */
export async function secretFilesIn(folder: string): Promise<string[]> {
  return (await readdir(folder).catch(() => [])).filter(mayHoldSecrets);
}

function mayHoldSecrets(name: string): boolean {
  return !example.test(name) && (isEnvFile(name) || keyFile.test(name) || isSettingsFile(name));
}
