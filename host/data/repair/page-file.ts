import { closeSync, fstatSync, openSync, readSync } from "node:fs";
import { crc32 } from "node:zlib";

export const databasePageSize = 4096;
const readAtOnce = 16;
const summedAtOnce = 256;

/** A database's file, page by page; the first one has the number 1. */
export class PageFile {
  readonly #file: number | null;
  readonly #isOwn: boolean;
  readonly #buffer = Buffer.allocUnsafe(readAtOnce * databasePageSize);
  #first = 0;
  #read: Buffer = Buffer.alloc(0);

  /** Also one that is open already. A file that isn't there has no pages. */
  constructor(file: string | number) {
    this.#isOwn = typeof file === "string";
    this.#file = typeof file === "string" ? openIfThere(file) : file;
  }

  get count(): number {
    return this.#file === null ? 0 : Math.floor(fstatSync(this.#file).size / databasePageSize);
  }

  /** Stands for the run of the studio that has written it, and for its size: two of its states hardly ever share one. */
  get version(): number | undefined {
    const first = this.get(1);
    return first && sumOf(Buffer.concat([first.subarray(24, 40), first.subarray(68, 72)]));
  }

  hasVersion(version: number): boolean {
    const first = this.get(1);
    // Older studios took less into account.
    return first !== undefined && (this.version === version || sumOf(first.subarray(24, 40)) === version);
  }

  /** Good until another one is asked for. Undefined where the file ends before, or the disk can't read it. */
  get(number: number): Buffer | undefined {
    const isRead = number >= this.#first && (number - this.#first + 1) * databasePageSize <= this.#read.length;
    if (!isRead) {
      this.#first = number;
      const one = this.#buffer.subarray(0, databasePageSize);
      this.#read = this.#readInto(this.#buffer, number) ?? this.#readInto(one, number) ?? Buffer.alloc(0);
    }
    const start = (number - this.#first) * databasePageSize;
    const page = this.#read.subarray(start, start + databasePageSize);
    return page.length === databasePageSize ? page : undefined;
  }

  /** Of each page, in order: 0 for one that the disk can't read. */
  sums(): Uint32Array {
    const sums = new Uint32Array(this.count);
    const buffer = Buffer.allocUnsafe(summedAtOnce * databasePageSize);
    // To make one for each page of the file would take longer than its sum.
    const pages = Array.from({ length: summedAtOnce }, (_, place) => buffer.subarray(place * databasePageSize, (place + 1) * databasePageSize));
    for (let first = 0; first < sums.length; first += summedAtOnce) {
      const readPages = (this.#readInto(buffer, first + 1)?.length ?? 0) / databasePageSize;
      for (let index = first; index < Math.min(sums.length, first + summedAtOnce); index += 1) {
        const page = index - first < readPages ? pages[index - first] : this.get(index + 1);
        sums[index] = page ? sumOf(page) : 0;
      }
    }
    return sums;
  }

  close(): void {
    if (this.#file !== null && this.#isOwn) closeSync(this.#file);
  }

  #readInto(buffer: Buffer, number: number): Buffer | null {
    if (this.#file === null || number < 1) return null;
    try {
      return buffer.subarray(0, readSync(this.#file, buffer, 0, buffer.length, (number - 1) * databasePageSize));
    } catch {
      return null;
    }
  }
}

export function sumOf(bytes: Buffer): number {
  return crc32(bytes);
}

function openIfThere(path: string): number | null {
  try {
    return openSync(path, "r");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
    throw error;
  }
}
