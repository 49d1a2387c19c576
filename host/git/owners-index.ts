import { copyFileSync, linkSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { look } from "../checkpoints/kept-files.ts";

const lockText = "The studio is merging.\n";

/** What the owner has staged. It is replaced as a whole, locked as git locks it, so that no other git command changes it meanwhile. */
export class OwnersIndex {
  readonly path: string;
  readonly #next: string;
  readonly #before: string;
  readonly #lock: string;
  readonly #lockText: string;

  constructor(path: string) {
    this.path = path;
    [this.#next, this.#before, this.#lock, this.#lockText] = [`${path}.studio-next`, `${path}.studio-before`, `${path}.lock`, `${path}.studio-lock`];
  }

  /** `change` gets a copy, which then takes the place of the index; and what fails after that takes it back. */
  async replace(change: (copy: string) => Promise<void>, afterwards: () => Promise<void>): Promise<void> {
    this.#takeLock();
    try {
      copyFileSync(this.path, this.#next);
      await change(this.#next);
      copyFileSync(this.path, `${this.#before}-copy`);
      renameSync(`${this.#before}-copy`, this.#before);
      renameSync(this.#next, this.path);
      await afterwards();
      rmSync(this.#before);
    } finally {
      this.takeBackInterrupted();
    }
  }

  /** After a kill as well. Where all was done, only the lock goes. */
  takeBackInterrupted({ isDone = false } = {}): void {
    if (!isDone && look(this.#before)) renameSync(this.#before, this.path);
    for (const rest of [this.#next, `${this.#next}.lock`, this.#before, `${this.#before}-copy`, this.#lockText]) rmSync(rest, { force: true });
    if (look(this.#lock)?.size === lockText.length && readFileSync(this.#lock, "utf8") === lockText) rmSync(this.#lock);
  }

  #takeLock(): void {
    writeFileSync(this.#lockText, lockText);
    try {
      // With its text from the first moment: after a kill it tells whose lock this is.
      linkSync(this.#lockText, this.#lock);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "EEXIST") {
        throw new Error(`A git command is under way in the project. Try again in a moment, and if none is running, delete ${this.#lock}.`, { cause: error });
      }
      // On a disk without links.
      writeFileSync(this.#lock, lockText, { flag: "wx" });
    } finally {
      rmSync(this.#lockText, { force: true });
    }
  }
}
