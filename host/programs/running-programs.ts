import { readFileSync, writeFileSync } from "node:fs";
import { sep } from "node:path";
import { isRunning, nameOfRun } from "../data/folder-lock.ts";
import { endGroup, ProcessGroup } from "./process-group.ts";

/**
 * What the host has started and must not outlast it: a project's scripts and servers, a model's engine. What a killed host
 * has left running ends with the next start, by the list in the file.
 */
export class RunningPrograms {
  readonly #listFile: string;
  readonly #running = new Map<ProcessGroup, { name: string; folder: string }>();
  #leftovers: Promise<number>;

  constructor(listFile: string) {
    this.#listFile = listFile;
    const left = readLines(listFile).filter(isRunning);
    this.#leftovers = Promise.all(left.map((name) => endGroup(Number.parseInt(name, 10)))).then(() => left.length);
  }

  /** How many a killed host had left running, once they have ended. Told once. */
  takeLeftovers(): Promise<number> {
    const leftovers = this.#leftovers;
    this.#leftovers = Promise.resolve(0);
    return leftovers;
  }

  start(...program: ConstructorParameters<typeof ProcessGroup>): ProcessGroup {
    const group = new ProcessGroup(...program);
    if (group.pid === undefined) return group;
    this.#running.set(group, { name: nameOfRun(group.pid), folder: program[2].cwd });
    this.#writeList();
    void group.ended.then(() => {
      this.#running.delete(group);
      this.#writeList();
    });
    return group;
  }

  /** Those that were started in a folder, or in one within it. */
  async endWithin(folder: string): Promise<void> {
    const isWithin = (path: string) => `${path}${sep}`.startsWith(`${folder}${sep}`);
    await Promise.all([...this.#running].filter(([, run]) => isWithin(run.folder)).map(([group]) => group.end()));
  }

  async close(): Promise<void> {
    await Promise.all([...this.#running.keys()].map((group) => group.end()));
  }

  #writeList(): void {
    try {
      writeFileSync(this.#listFile, [...this.#running.values()].map(({ name }) => name).join("\n"));
    } catch {
      // On a full disk the program runs all the same.
    }
  }
}

function readLines(path: string): string[] {
  try {
    return readFileSync(path, "utf8").split("\n");
  } catch {
    return [];
  }
}
