import { lastGoodCopyOf } from "./earlier-copies.ts";
import type { FileSeal } from "./file-seal.ts";
import { PageFile, sumOf } from "./page-file.ts";
import { readWriteAheadLog, type WriteAheadLog } from "./write-ahead-log.ts";

/** A kill leaves one. */
const mostUnfinished = 1;

/** A database as it was last stored: each page from where it is sound, be that the log, the file, or the copy of either. */
export class StoredPages {
  readonly count: number;
  /** Pages that the file no longer has as they were. */
  readonly damaged: ReadonlySet<number>;
  /** Those of them that the copy doesn't have either. */
  readonly lost: ReadonlySet<number>;
  /** The library would find less in the log than was stored. */
  readonly isLogDamaged: boolean;
  /** The copy of the log doesn't have it either. */
  readonly isLogLost: boolean;
  readonly #seal: FileSeal | null;
  readonly #file: PageFile;
  readonly #copy: PageFile;
  readonly #log: WriteAheadLog;

  constructor(path: string, seal: FileSeal | null) {
    this.#seal = seal;
    this.#file = new PageFile(path);
    this.#copy = new PageFile(lastGoodCopyOf(path));
    const ownLog = readWriteAheadLog([`${path}-wal`]);
    this.#log = readWriteAheadLog([`${path}-wal`, `${lastGoodCopyOf(path)}-wal`]);
    const storedBytes = Math.max(this.#log.soundBytes, seal?.loggedBytes ?? 0);
    const isWhole = ({ soundBytes, forgottenTransactions }: WriteAheadLog) => soundBytes >= storedBytes && forgottenTransactions <= mostUnfinished;
    this.isLogDamaged = !isWhole(ownLog);
    this.isLogLost = !isWhole(this.#log);
    const inFile = seal ? seal.sums.length : this.#file.count;
    this.count = [...this.#log.pages.keys(), ...this.#log.forgottenPages.keys()].reduce((most, number) => Math.max(most, number), inFile);
    this.damaged = new Set(this.#findDamaged());
    this.lost = new Set([...this.damaged].filter((number) => !this.#log.pages.has(number) && !this.#soundPage(this.#copy, number)));
  }

  /** Some of what is lost stands in the log, but not all that belongs to it. */
  get hasFragments(): boolean {
    return this.isLogLost && this.#log.forgottenPages.size > 0;
  }

  /** What comes nearest to it, where it is lost. Good until another one is asked for. */
  get(number: number): Buffer | undefined {
    const { pages, forgottenPages } = this.#log;
    const logged = (this.isLogLost ? forgottenPages.get(number) : undefined) ?? pages.get(number);
    return logged ?? this.#soundPage(this.#file, number) ?? this.#soundPage(this.#copy, number) ?? this.#file.get(number);
  }

  close(): void {
    this.#file.close();
    this.#copy.close();
  }

  #findDamaged(): number[] {
    if (!this.#seal) return [];
    const found = this.#file.sums();
    const damaged = Array.from(this.#seal.sums).flatMap((sum, index) => (found[index] === sum ? [] : index + 1));
    // A kill may come while the log is brought into the file.
    return damaged.filter((number) => !this.#log.pages.get(number)?.equals(this.#file.get(number) ?? new Uint8Array()));
  }

  #soundPage(file: PageFile, number: number): Buffer | undefined {
    const page = file.get(number);
    const sum = this.#seal?.sums[number - 1];
    // Without a seal, the copy may be older.
    const isSound = sum === undefined ? file === this.#file : page && sumOf(page) === sum;
    return isSound ? page : undefined;
  }
}
