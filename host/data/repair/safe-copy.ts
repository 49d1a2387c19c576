import { randomInt } from "node:crypto";
import { closeSync, existsSync, fstatSync, openSync, readSync, renameSync, rmSync, statSync, writeSync } from "node:fs";
import type { Database } from "node-sqlite3-wasm";
import { writeFileAtomically } from "../atomic-file.ts";
import { bringLogInto, earlierNameOf, keepEarlierCopy, lastGoodCopyOf } from "./earlier-copies.ts";
import { noteLoggedBytes, readSeal, sealsOf, writeSeal } from "./file-seal.ts";
import { countRecords, isEmpty, isFarEmptier, ownersTables } from "./owners-tables.ts";
import { PageFile, sumOf } from "./page-file.ts";
import { readDamagedTables } from "./read-damaged-tables.ts";
import { StoredPages } from "./stored-pages.ts";
import { hasRoomFor, updateCopy } from "./update-copy.ts";
import { GrowingLog, pagesInLog } from "./write-ahead-log.ts";

/** Then it is time to bring the log into the file. */
const longestLog = 4_000_000;
/** By then the owner has his studio, and has begun what he came for. */
const lookThroughMs = 60_000;

/**
 * Follows the database at work. The copy beside it gets every page and every entry of the log, and a seal says how they
 * should look: of what is damaged or deleted later, the studio notices it and has it once more. Of an empty database
 * nothing is kept.
 */
export class SafeCopy {
  readonly #database: Database;
  readonly #path: string;
  /** Open, both can be read even when somebody has deleted them. */
  readonly #file: number;
  readonly #logFile: number;
  #log = new GrowingLog();
  /** Of the file's pages; none while the database is empty. */
  #sums: number[];
  /** Those that it had when it was opened, for as long as there are no others. */
  readonly #firstSums: readonly number[];
  #copiedRecords: number;
  /** When the studio has last written into the file. It does so only as it stores something. */
  #writtenAt = 0n;
  #isSettled = false;
  #isCopyWhole = false;
  /** The file and its copy are as the last run has left them. */
  #isAsLeft: boolean;
  readonly #lookingThrough: NodeJS.Timeout | undefined;

  constructor(database: Database, path: string) {
    this.#database = database;
    this.#path = path;
    const seal = readSeal(path);
    this.#sums = Array.from(seal?.sums ?? []);
    this.#copiedRecords = seal?.copiedRecords ?? countRecordsIn(lastGoodCopyOf(path));
    this.#file = openSync(path, "r");
    this.#logFile = openSync(`${path}-wal`, "a+", 0o600);
    this.#isAsLeft = seal !== null && fstatSync(this.#logFile).size === 0 && fstatSync(this.#file).size === statSync(lastGoodCopyOf(path), { throwIfNoEntry: false })?.size;
    this.#firstSums = this.#sums.length > 0 ? [] : Array.from(new PageFile(this.#file).sums());
    this.#countUp();
    this.follow();
    if (!this.#isAsLeft) return;
    this.#isAsLeft = false;
    // The disk may have lost some of the copy. To look through it all takes the longer, the more the owner has.
    this.#lookingThrough = setTimeout(() => {
      if (this.findPlace() !== "own") return;
      this.#isSettled = false;
      this.follow();
    }, lookThroughMs).unref();
  }

  /** For after each transaction. */
  readonly follow = (): void => {
    try {
      if (this.#sums.length === 0 && isEmpty(this.#database)) return;
      const { size } = fstatSync(this.#logFile);
      const isOtherLog = size < this.#log.end;
      if (isOtherLog) this.#sums = [];
      const isDue = !this.#isSettled || isOtherLog || size > longestLog;
      if (!isDue || !this.#settle(true)) this.#copyLog();
    } catch (error) {
      console.error("[DaraVor Host] the database could not be copied.", error);
    } finally {
      this.#writtenAt = fstatSync(this.#file, { bigint: true }).mtimeNs;
    }
  };

  /** For before the database is closed. When it is no longer sound, the copy stays as it was. */
  close(isSound: boolean): void {
    clearTimeout(this.#lookingThrough);
    try {
      if (this.#sums.length > 0 && !this.#settle(isSound)) throw new Error("The log is still in use.");
    } catch (error) {
      console.error("[DaraVor Host] the database could not be copied.", error);
      // It wouldn't know the file that the database leaves.
      for (const seal of sealsOf(this.#path)) rmSync(seal, { force: true });
    }
    closeSync(this.#file);
    closeSync(this.#logFile);
  }

  /** What lies in the database's place: its own files, nothing, others that hold the same, or something else. */
  findPlace(): "own" | "nothing" | "same" | "other" {
    const there = statSync(this.#path, { bigint: true, throwIfNoEntry: false });
    if (!there) return "nothing";
    const own = fstatSync(this.#file, { bigint: true });
    const isOwn = there.ino === own.ino && there.dev === own.dev;
    if (isOwn && own.mtimeNs === this.#writtenAt) return "own";
    // Somebody may have copied another database into the very file.
    if (!this.#isHeldBy(this.#path)) return "other";
    if (!isOwn) return "same";
    this.#writtenAt = own.mtimeNs;
    return "own";
  }

  #isHeldBy(path: string): boolean {
    const file = new PageFile(path);
    const found = file.sums();
    file.close();
    const sums = this.#sums.length > 0 ? this.#sums : this.#firstSums;
    return found.length === sums.length && found.every((sum, index) => sum === sums[index]) && this.#log.isIn(`${path}-wal`);
  }

  /** Deleted for good, and not only moved or out of reach. */
  get isDeleted(): boolean {
    return fstatSync(this.#file).nlink === 0;
  }

  /**
   * For when something else lies in the database's place. Its log would be brought into that, so it goes to the copy. Gives back
   * where the database is kept when that has no copy any more.
   */
  yieldPlace(): string | null {
    const [log, copy] = [`${this.#path}-wal`, lastGoodCopyOf(this.#path)];
    if (statSync(log, { bigint: true, throwIfNoEntry: false })?.ino === fstatSync(this.#logFile, { bigint: true }).ino) {
      if (existsSync(copy)) renameSync(log, `${copy}-wal`);
      else rmSync(log);
    }
    if (!this.isDeleted || this.#sums.length === 0 || this.#isHeldBy(lastGoodCopyOf(this.#path))) return null;
    const kept = earlierNameOf(this.#path, new Date());
    this.writeOut(kept);
    bringLogInto(kept);
    // Once is enough.
    this.#sums = [];
    return kept;
  }

  /** The files are still open, so the system has them until the studio ends. */
  writeOut(path: string): void {
    for (const [file, part] of [[this.#logFile, "-wal"], [this.#file, ""]] as const) {
      writeFileAtomically(path + part, (target) => copyAll(file, target), 0o600);
    }
  }

  /** For when others have taken the place of its files. */
  leave(): void {
    clearTimeout(this.#lookingThrough);
    closeSync(this.#file);
    closeSync(this.#logFile);
  }

  /** Gives the file another version. On a full disk it keeps the last one's. */
  #countUp(): void {
    try {
      // A number alone would be the same in two runs that began with the same backup.
      this.#database.exec(`PRAGMA application_id = ${randomInt(1, 2 ** 31)}`);
    } catch (error) {
      console.error("[DaraVor Host] the database can't be written to.", error);
    }
  }

  #copyLog(): void {
    const start = this.#log.end;
    const added = this.#log.readOn(this.#logFile);
    if (added.length === 0) return;
    const path = `${lastGoodCopyOf(this.#path)}-wal`;
    try {
      if (hasRoomFor(added.length, path)) writeInto(path, added, start);
      noteLoggedBytes(this.#path, this.#log.end);
    } catch (error) {
      // The next time copies all of it.
      this.#log = new GrowingLog();
      throw error;
    }
  }

  /** Brings the log into the file, and what changes there into the copy. False while a query still needs the log. */
  #settle(isSound: boolean): boolean {
    const logged = new Set(pagesInLog(this.#logFile));
    const { busy, log, checkpointed } = this.#database.get("PRAGMA wal_checkpoint(FULL)") ?? {};
    if (busy !== 0 || log !== checkpointed) return false;
    const file = new PageFile(this.#file);
    const isFirst = this.#sums.length === 0;
    if (isFirst) this.#sums = Array.from(file.sums());
    for (const number of isFirst ? [] : logged) {
      const page = file.get(number);
      if (page) this.#sums[number - 1] = sumOf(page);
    }
    if (isSound) this.#copyPages(file, logged);
    writeSeal(this.#path, { loggedBytes: 0, version: file.version ?? 0, isChecked: isSound, copiedRecords: this.#copiedRecords, sums: this.#sums });
    // From here on the log is no longer needed. Its copy goes first, for it may never have more.
    rmSync(`${lastGoodCopyOf(this.#path)}-wal`, { force: true });
    this.#database.get("PRAGMA wal_checkpoint(TRUNCATE)");
    this.#log = new GrowingLog();
    this.#isSettled = true;
    return true;
  }

  #copyPages(file: PageFile, changed: Iterable<number>): void {
    const path = lastGoodCopyOf(this.#path);
    if (this.#isAsLeft) return void updateCopy(path, file, changed);
    const records = countRecords(this.#database);
    // Whether the owner has deleted all that is missing, nobody knows. The log holds it as deleted.
    const isOther = isFarEmptier(records, this.#copiedRecords) && keepEarlierCopy(this.#path, { withLog: false });
    this.#isCopyWhole = updateCopy(path, file, this.#isCopyWhole && !isOther ? changed : this.#findOutdated(path));
    if (this.#isCopyWhole) this.#copiedRecords = records;
  }

  #findOutdated(path: string): number[] {
    const copy = new PageFile(path);
    const copied = copy.sums();
    copy.close();
    return this.#sums.flatMap((sum, index) => (copied[index] === sum ? [] : index + 1));
  }
}

/** A studio that sealed nothing may have left a copy. */
function countRecordsIn(path: string): number {
  const pages = new StoredPages(path, null);
  const { rows } = readDamagedTables(pages, new Map());
  pages.close();
  return Object.entries(ownersTables).reduce((sum, [table, { name }]) => sum + (name ? (rows.get(table)?.length ?? 0) : 0), 0);
}

function writeInto(path: string, bytes: Buffer, start: number): void {
  const file = openSync(path, start === 0 ? "w" : "r+", 0o600);
  try {
    writeSync(file, bytes, 0, bytes.length, start);
  } finally {
    closeSync(file);
  }
}

function copyAll(file: number, target: number): void {
  const buffer = Buffer.allocUnsafe(1_000_000);
  for (let place = 0, length: number; (length = readSync(file, buffer, 0, buffer.length, place)) > 0; place += length) writeSync(target, buffer, 0, length);
}
