import { accessSync, constants, statfsSync } from "node:fs";
import { dirname } from "node:path";
import sqlite, { type Database } from "node-sqlite3-wasm";
import { reasonOf } from "#common/text/reason-of.ts";

const fullBelow = 20_000_000;

/** The library's database. Its files can be opened anew while all that work with it go on. */
export class StudioDatabase implements Database {
  /** For after each transaction. */
  onStored = (): void => {};
  /** For before each one: throws while nothing can be stored. */
  assertStorable = (): void => {};
  /** A fault of the disk that neither a full nor a protected one explains. */
  onDiskFault = (): void => {};
  readonly #path: string;
  readonly #functions: Parameters<Database["function"]>[] = [];
  #files: Database;

  constructor(path: string) {
    this.#path = path;
    this.#files = new sqlite.Database(path);
  }

  /** Goes on with the files of another one. Its own are left as they are: closed, the library would remove what lies in their place by now. */
  takeOver(other: StudioDatabase): void {
    this.#files = other.#files;
    for (const args of this.#functions) this.#files.function(...args);
  }

  get isOpen(): boolean {
    return this.#files.isOpen;
  }

  get inTransaction(): boolean {
    return this.#files.inTransaction;
  }

  close(): void {
    this.#files.close();
  }

  function(...args: Parameters<Database["function"]>): this {
    this.#functions.push(args);
    this.#files.function(...args);
    return this;
  }

  prepare(sql: string): ReturnType<Database["prepare"]> {
    return this.#files.prepare(sql);
  }

  all(...args: Parameters<Database["all"]>): ReturnType<Database["all"]> {
    return this.#files.all(...args);
  }

  get(...args: Parameters<Database["get"]>): ReturnType<Database["get"]> {
    return this.#files.get(...args);
  }

  run(...args: Parameters<Database["run"]>): ReturnType<Database["run"]> {
    return this.#store(() => this.#files.run(...args));
  }

  exec(sql: string): void {
    this.#store(() => this.#files.exec(sql));
  }

  #store<Result>(work: () => Result): Result {
    if (!this.inTransaction) this.assertStorable();
    let result: Result;
    try {
      result = work();
    } catch (error) {
      throw this.#explain(error);
    }
    if (!this.inTransaction) this.onStored();
    return result;
  }

  /** The library reports a full disk as a faulty one. */
  #explain(error: unknown): unknown {
    if (this.#path === ":memory:" || !/disk I\/O|is full|readonly/.test(reasonOf(error))) return error;
    if (isNearlyFull(this.#path)) return new Error("The disk is full.", { cause: error });
    if (!isWritable(this.#path)) return new Error(cantWriteTo(dirname(this.#path)), { cause: error });
    this.onDiskFault();
    return error;
  }
}

export function cantWriteTo(folder: string): string {
  return `The studio can't write to its data folder ${folder}.`;
}

export function isNearlyFull(path: string): boolean {
  try {
    const { bavail, bsize } = statfsSync(dirname(path));
    return bavail * bsize < fullBelow;
  } catch {
    return false;
  }
}

export function isWritable(path: string): boolean {
  try {
    accessSync(path, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}
