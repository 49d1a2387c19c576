import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { z } from "zod";
import { isRunning, nameOfRun } from "../../data/folder-lock.ts";

const recordSchema = z.object({ pid: z.number().int().positive(), run: z.string() });

/** Remembers a process on disk, so that the next studio can end it where this one is killed. */
export class LeftOverProcess {
  readonly #file: string;

  constructor(file: string) {
    this.#file = file;
  }

  remember(pid: number): void {
    mkdirSync(dirname(this.#file), { recursive: true });
    writeFileSync(this.#file, JSON.stringify({ pid, run: nameOfRun(pid) }));
  }

  forget(): void {
    rmSync(this.#file, { force: true });
  }

  end(): void {
    try {
      const { pid, run } = recordSchema.parse(JSON.parse(readFileSync(this.#file, "utf8")));
      if (isRunning(run)) process.kill(pid, "SIGKILL");
    } catch {
      // Nothing was left running.
    }
    this.forget();
  }
}
