import { existsSync, readFileSync } from "node:fs";

const headerSize = 32;
const frameHeaderSize = 24;
const littleEndian = 0x377f0682;

export interface WriteAheadLog {
  /** The newest sound state of each page that it holds, by number. */
  pages: ReadonlyMap<number, Buffer>;
  /** The database's own library would silently forget what was stored behind the damage. */
  isDamaged: boolean;
}

/** Reads what a killed host has stored, and not yet moved into the database's file. */
export function readWriteAheadLog(databasePath: string, pageSize: number): WriteAheadLog {
  const path = `${databasePath}-wal`;
  const log = existsSync(path) ? readFileSync(path) : Buffer.alloc(0);
  const pages = new Map<number, Buffer>();
  if (log.length < headerSize) return { pages, isDamaged: false };
  const isLittleEndian = log.readUInt32BE(0) === littleEndian;
  const salts = log.subarray(16, 24);
  let before = log.subarray(24, 32);
  let unfinished: [number, Buffer][] = [];
  let hasFault = false;
  let transactionsBehindFault = 0;
  for (let start = headerSize; start + frameHeaderSize + pageSize <= log.length; start += frameHeaderSize + pageSize) {
    const header = log.subarray(start, start + frameHeaderSize);
    const page = log.subarray(start + frameHeaderSize, start + frameHeaderSize + pageSize);
    const checksum = header.subarray(16, 24);
    // Frames of an earlier round may stand behind those of the last one.
    const isOwn = header.subarray(8, 16).equals(salts);
    const isSound = isOwn && checksumOf([header.subarray(0, 8), page], before, isLittleEndian).equals(checksum);
    before = checksum;
    if (isSound) unfinished.push([header.readUInt32BE(0), page]);
    else hasFault = true;
    const isEndOfTransaction = isOwn && header.readUInt32BE(4) > 0;
    if (!isEndOfTransaction) continue;
    for (const [number, newer] of unfinished) pages.set(number, newer);
    unfinished = [];
    if (hasFault) transactionsBehindFault += 1;
  }
  // A kill or a power cut leaves the last one unfinished.
  return { pages, isDamaged: transactionsBehindFault > 1 };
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
