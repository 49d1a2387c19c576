import { existsSync, mkdirSync, readdirSync, rmdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { reasonOf } from "#common/text/reason-of.ts";
import { writeFileAtomically } from "./atomic-file.ts";
import { openDatabase } from "./database.ts";
import { keepNotice, tellOfTrouble } from "./data-notice.ts";
import { lockFolder } from "./folder-lock.ts";
import { putBackKeptRecords } from "./kept-record.ts";
import { SafeCopy } from "./repair/safe-copy.ts";
import { cantWriteTo, type StudioDatabase } from "./studio-database.ts";

const lookMs = 2000;

/** Whoever deletes the whole folder is through with it by then. */
const deletingMs = 1000;

interface OpenFiles {
  database: StudioDatabase;
  copy: SafeCopy;
  notice: string | null;
  unlock(): void;
}

/**
 * The data folder's lock and database while the studio runs. The system goes on writing into files that were deleted or whose
 * disk was pulled out: here the owner hears of that at once, nothing counts as saved, and it goes on when they are back.
 */
export class FilesAtWork {
  readonly database: StudioDatabase;
  readonly notice: string | null;
  readonly #folder: string;
  readonly #file: string;
  readonly #timer: NodeJS.Timeout;
  #files: OpenFiles;
  #trouble: string | null = null;
  #goneSince: number | null = null;
  #hasDiskFault = false;

  constructor(folder: string) {
    this.#folder = folder;
    this.#file = join(folder, "studio.db");
    this.#files = this.#open();
    ({ database: this.database, notice: this.notice } = this.#files);
    this.database.onStored = () => this.#files.copy.follow();
    this.database.onDiskFault = () => (this.#hasDiskFault = true);
    this.database.assertStorable = () => {
      if (this.#trouble !== null || this.#hasDiskFault || this.#files.copy.findPlace() !== "own") this.#look();
      if (this.#trouble !== null) throw new Error(this.#trouble);
    };
    this.#timer = setInterval(() => this.#look(), lookMs).unref();
  }

  close(isSound: (database: StudioDatabase) => boolean): void {
    clearInterval(this.#timer);
    // Nothing can wait any longer.
    this.#goneSince = -Infinity;
    this.#look();
    const { copy, unlock } = this.#files;
    // What lies there by now isn't this studio's to change.
    if (this.#trouble === null) {
      copy.close(isSound(this.database));
      this.database.close();
    }
    tellOfTrouble(this.#folder, null);
    unlock();
  }

  #open(): OpenFiles {
    const unlock = lockFolder(this.#folder);
    try {
      const { database, notice } = openDatabase(this.#file);
      return { database, notice, unlock, copy: new SafeCopy(database, this.#file) };
    } catch (error) {
      unlock();
      throw error;
    }
  }

  #look(): void {
    const before = this.#trouble;
    try {
      this.#trouble = this.#findTrouble();
    } catch (error) {
      const isProtected = /^E(?:ROFS|ACCES|PERM)$/.test(String((error as NodeJS.ErrnoException).code));
      this.#trouble = isProtected ? cantWriteTo(this.#folder) : reasonOf(error);
    }
    if (this.#trouble !== before) tellOfTrouble(this.#folder, this.#trouble);
  }

  #findTrouble(): string | null {
    const { copy } = this.#files;
    const place = copy.findPlace();
    if (place !== "nothing") this.#goneSince = null;
    if (place === "own" && !this.#hasDiskFault) return null;
    if (place === "other") {
      const kept = copy.yieldPlace();
      if (kept) keepNotice(this.#folder, `The studio's data in ${this.#folder} was replaced while the studio was running. What it had until then is kept for a month as ${kept}.`);
      return `In ${this.#folder} lies another database than the one that the studio works with. End the studio and start it again to go on with that one.`;
    }
    if (place === "nothing") {
      this.#goneSince ??= performance.now();
      const gone = `The studio's data folder ${this.#folder} is gone. Put it back, or connect its disk again.`;
      this.#clearPlace();
      if (!copy.isDeleted || performance.now() - this.#goneSince < deletingMs) return gone;
      this.#putBack();
    }
    // Where this fails, the disk has its reasons. Otherwise the open files are no good any more.
    if (place === "own") this.#tryDisk();
    this.#openAnew();
    return null;
  }

  /** Parts of the studio may have made folders there meanwhile, which would be in the way of the owner's. */
  #clearPlace(): void {
    for (const name of existsSync(this.#folder) ? readdirSync(this.#folder) : []) {
      try {
        rmdirSync(join(this.#folder, name));
      } catch {
        // Something is in it, or it is a file.
      }
    }
  }

  #tryDisk(): void {
    const trial = join(this.#folder, "disk-trial");
    writeFileAtomically(trial, new Uint8Array(100_000));
    rmSync(trial);
  }

  #putBack(): void {
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
    this.#files.copy.writeOut(this.#file);
    putBackKeptRecords(this.#folder);
    keepNotice(this.#folder, `The studio's data in ${this.#folder} was deleted while the studio was running. Your chats, projects, passwords and settings are back. Files that lay beside them, such as attachments and downloads, may be gone.`);
  }

  #openAnew(): void {
    const { copy, unlock } = this.#files;
    unlock();
    this.#files.unlock = () => {};
    const next = this.#open();
    copy.leave();
    this.#files = next;
    this.#hasDiskFault = false;
    this.database.takeOver(next.database);
  }
}
