import { appendFileSync, mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import sqlite from "node-sqlite3-wasm";
import { inTransaction } from "../../data/database.ts";
import { storable } from "../../data/recall-store.ts";
import type { Entry } from "./list-reader.ts";

/** What a service holds for the owner, as files of his own: each list as JSON, and all of them as the tables of a database. */
export class ServiceArchive {
  /** Where it stands once it is whole. */
  readonly folder: string;
  /** Whoever finds a backup that was broken off must not take it for one. */
  readonly #unfinished: string;
  readonly #database: sqlite.Database;
  readonly #columns = new Map<string, Set<string>>();

  /** Throws where the same is being written already. */
  constructor(parent: string, name: string) {
    this.folder = join(parent, name);
    this.#unfinished = `${this.folder} (unfinished)`;
    mkdirSync(parent, { recursive: true });
    // It holds what customers have told the owner.
    mkdirSync(this.#unfinished, { mode: 0o700 });
    this.#database = new sqlite.Database(join(this.#unfinished, "records.sqlite"));
  }

  /** An empty list stands there as well, so that nobody misses it. */
  begin(list: string): void {
    writeFileSync(this.#fileOf(list), "[");
    this.#columns.set(list, new Set(["id"]));
    this.#database.exec(`CREATE TABLE ${quoted(list)} (id)`);
  }

  add(list: string, entries: readonly Entry[], isFirst: boolean): void {
    if (entries.length === 0) return;
    appendFileSync(this.#fileOf(list), `${isFirst ? "" : ","}\n${entries.map((entry) => JSON.stringify(entry)).join(",\n")}`);
    inTransaction(this.#database, () => {
      for (const entry of entries) this.#insert(list, entry);
    });
  }

  end(list: string): void {
    appendFileSync(this.#fileOf(list), "\n]\n");
  }

  close(manifest: object): void {
    this.#database.close();
    writeFileSync(join(this.#unfinished, "manifest.json"), `${JSON.stringify(manifest, null, 2)}\n`);
    renameSync(this.#unfinished, this.folder);
  }

  /** Half a backup that nobody waits for any more is only a danger. */
  discard(): void {
    this.#database.close();
    rmSync(this.#unfinished, { recursive: true, force: true });
  }

  #insert(list: string, entry: Entry): void {
    const columns = this.#columns.get(list) ?? new Set();
    const names = Object.keys(entry);
    for (const name of names) {
      if (columns.has(name)) continue;
      this.#database.exec(`ALTER TABLE ${quoted(list)} ADD COLUMN ${quoted(name)}`);
      columns.add(name);
    }
    this.#database.run(`INSERT INTO ${quoted(list)} (${names.map(quoted).join(", ")}) VALUES (${names.map(() => "?").join(", ")})`, names.map((name) => asValue(entry[name])));
  }

  #fileOf(list: string): string {
    return join(this.#unfinished, `${list}.json`);
  }
}

function quoted(name: string): string {
  return `"${name.replaceAll('"', '""')}"`;
}

function asValue(value: unknown): string | number | null {
  if (value === null || value === undefined) return null;
  if (typeof value === "number") return value;
  if (typeof value === "boolean") return Number(value);
  return storable(typeof value === "string" ? value : JSON.stringify(value));
}
