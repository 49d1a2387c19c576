import { existsSync, fstatSync, readFileSync, readSync } from "node:fs";
import { databasePageSize } from "./page-file.ts";

const headerSize = 32;
const frameHeaderSize = 24;
const frameSize = frameHeaderSize + databasePageSize;
const bigEndian = 0x377f0683;

export interface WriteAheadLog {
  /** The newest state of each page, as the database's own library would find it. */
  pages: ReadonlyMap<number, Buffer>;
  /** So far the library would read. A kill or a power cut leaves the last transaction unfinished. */
  soundBytes: number;
  /** Sound pages from behind a fault, where the library would silently forget them. */
  forgottenPages: ReadonlyMap<number, Buffer>;
  forgottenTransactions: number;
}

/** Reads what is stored in a log, and not yet moved into the database's file. Of several copies, each frame comes from a sound one. */
export function readWriteAheadLog(paths: readonly string[]): WriteAheadLog {
  const logs = paths.map((path) => (existsSync(path) ? readFileSync(path) : Buffer.alloc(0))).filter((log) => log.length > headerSize);
  const pages = new Map<number, Buffer>();
  const forgottenPages = new Map<number, Buffer>();
  const read = { pages, soundBytes: 0, forgottenPages, forgottenTransactions: 0 };
  const header = logs.find(hasSoundHeader);
  const [any] = logs;
  if (!any) return read;
  const chain = header ? chainFrom(header) : { ...chainFrom(any), salts: any.subarray(headerSize + 8, headerSize + 16) };
  let hasFault = !header;
  let unfinished: [number, Buffer][] = [];
  const end = Math.max(...logs.map(({ length }) => length));
  for (let start = headerSize; start + frameSize <= end; start += frameSize) {
    const frames = logs.map((log) => log.subarray(start, start + frameSize)).filter((frame) => frame.length === frameSize);
    const sound = frames.find((frame) => isNext(chain, frame));
    const frame = sound ?? frames.find((candidate) => isOf(chain, candidate)) ?? (frames[0] as Buffer);
    if (sound) unfinished.push([frame.readUInt32BE(0), frame.subarray(frameHeaderSize)]);
    else hasFault = true;
    chain.sum = frame.subarray(16, 24);
    if (!isOf(chain, frame) || frame.readUInt32BE(4) === 0) continue;
    for (const [number, page] of unfinished) (hasFault ? forgottenPages : pages).set(number, page);
    unfinished = [];
    if (hasFault) read.forgottenTransactions += 1;
    else read.soundBytes = start + frameSize;
  }
  return read;
}

/** Reads on in a log while its database is at work. */
export class GrowingLog {
  /** So far it has been read. */
  end = 0;
  #chain: Chain | null = null;

  /** All transactions that have been stored since the last time. */
  readOn(file: number): Buffer {
    const start = this.end;
    const added = Buffer.alloc(Math.max(0, fstatSync(file).size - start));
    readSync(file, added, 0, added.length, start);
    if (start === 0 && added.length > headerSize) this.#chain = chainFrom(added);
    const chain = this.#chain && { ...this.#chain };
    for (let place = start === 0 ? headerSize : 0; chain && place + frameSize <= added.length; place += frameSize) {
      const frame = added.subarray(place, place + frameSize);
      // What was taken back stands behind the last one until it is written over.
      if (!isNext(chain, frame)) break;
      chain.sum = frame.subarray(16, 24);
      if (frame.readUInt32BE(4) === 0) continue;
      this.#chain = { ...chain };
      this.end = start + place + frameSize;
    }
    return added.subarray(0, this.end - start);
  }

  /** Whether all that was read stands in another file as well. */
  isIn(path: string): boolean {
    if (!this.#chain || this.end === 0) return true;
    const log = existsSync(path) ? readFileSync(path) : Buffer.alloc(0);
    const last = log.subarray(this.end - frameSize, this.end);
    return last.length === frameSize && isOf(this.#chain, last) && last.subarray(16, 24).equals(this.#chain.sum);
  }
}

/** All states of the database's first page that a log holds, in order. */
export function firstPagesIn(path: string): Buffer[] {
  const found: Buffer[] = [];
  if (!markOfLog(path)) return found;
  const log = readFileSync(path);
  const chain = chainFrom(log);
  for (let start = headerSize; start + frameSize <= log.length; start += frameSize) {
    const frame = log.subarray(start, start + frameSize);
    if (!isNext(chain, frame)) break;
    chain.sum = frame.subarray(16, 24);
    if (frame.readUInt32BE(0) === 1) found.push(frame.subarray(frameHeaderSize));
  }
  return found;
}

/** Tells one log from another: it changes whenever the log begins anew. Null where there is none, or a damaged one. */
export function markOfLog(path: string): string | null {
  const log = existsSync(path) ? readFileSync(path) : Buffer.alloc(0);
  return log.length > headerSize && hasSoundHeader(log) ? log.toString("hex", 0, headerSize) : null;
}

/** The numbers of the pages that a log may hold. */
export function pagesInLog(file: number): number[] {
  const frames = Math.max(0, Math.floor((fstatSync(file).size - headerSize) / frameSize));
  const number = Buffer.alloc(4);
  return Array.from({ length: frames }, (_, index) => {
    readSync(file, number, 0, 4, headerSize + index * frameSize);
    return number.readUInt32BE();
  });
}

/** Each frame's checksum goes over all before it. */
interface Chain {
  salts: Buffer;
  sum: Buffer;
  isLittleEndian: boolean;
}

function chainFrom(log: Buffer): Chain {
  return { salts: log.subarray(16, 24), sum: log.subarray(24, 32), isLittleEndian: log.readUInt32BE(0) !== bigEndian };
}

function hasSoundHeader(log: Buffer): boolean {
  const { sum, isLittleEndian } = chainFrom(log);
  return checksumOf([log.subarray(0, 24)], Buffer.alloc(8), isLittleEndian).equals(sum);
}

/** Frames of an earlier round may stand behind those of the last one. */
function isOf({ salts }: Chain, frame: Buffer): boolean {
  return frame.subarray(8, 16).equals(salts);
}

function isNext(chain: Chain, frame: Buffer): boolean {
  const parts = [frame.subarray(0, 8), frame.subarray(frameHeaderSize)];
  return isOf(chain, frame) && checksumOf(parts, chain.sum, chain.isLittleEndian).equals(frame.subarray(16, 24));
}

function checksumOf(parts: readonly Buffer[], before: Buffer, isLittleEndian: boolean): Buffer {
  let [one, other] = [before.readUInt32BE(0), before.readUInt32BE(4)];
  for (const part of parts) {
    const words = new DataView(part.buffer, part.byteOffset, part.length);
    for (let place = 0; place < part.length; place += 8) {
      one = (one + words.getUint32(place, isLittleEndian) + other) >>> 0;
      other = (other + words.getUint32(place + 4, isLittleEndian) + one) >>> 0;
    }
  }
  const checksum = Buffer.alloc(8);
  checksum.writeUInt32BE(one, 0);
  checksum.writeUInt32BE(other, 4);
  return checksum;
}
