import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { z } from "zod";
import { startOf } from "../../data/folder-lock.ts";

const recordSchema = z.object({ pid: z.number().int().positive(), start: z.string() });

/** Remembers a process on disk, so that the next studio can end it where this one is killed. */
export class LeftOverProcess {
  readonly #file: string;

  constructor(file: string) {
    this.#file = file;
  }

  remember(pid: number): void {
    mkdirSync(dirname(this.#file), { recursive: true });
    writeFileSync(this.#file, JSON.stringify({ pid, start: startOf(pid) }));
  }

  forget(): void {
    rmSync(this.#file, { force: true });
  }

  /** Its id alone may belong to another program by now. */
  end(): void {
    try {
      const { pid, start } = recordSchema.parse(JSON.parse(readFileSync(this.#file, "utf8")));
      if (startOf(pid) === start) process.kill(pid, "SIGKILL");
    } catch {
      // Nothing was left running.
    }
    this.forget();
  }
}
