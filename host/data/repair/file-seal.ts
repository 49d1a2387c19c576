import { closeSync, copyFileSync, openSync, readFileSync, writeSync } from "node:fs";
import { crc32 } from "node:zlib";
import { writeFileAtomically } from "../atomic-file.ts";
import { lastGoodCopyOf } from "./earlier-copies.ts";

/**
 * How the studio has left the database's file. A changed character is still a character: the database's own library
 * takes most damage for what the owner has stored.
 */
export interface FileSeal {
  /** So much stood in the log beside the file when something was last answered. */
  loggedBytes: number;
  /** Changes with each start of the studio: a file that the owner has put back from elsewhere has another. */
  version: number;
  /** The library had found all of it sound. */
  isChecked: boolean;
  /** How many the copy beside it holds. */
  copiedRecords: number;
  /** Of each page, in order. */
  sums: ArrayLike<number>;
}

const markSize = 2;
const headSize = markSize + 4;

/** One alone could be damaged itself. */
export function sealsOf(path: string): string[] {
  return [`${path}.seal`, `${lastGoodCopyOf(path)}.seal`];
}

/** Null where there is none that is sound. */
export function readSeal(path: string): FileSeal | null {
  return sealsOf(path).map(readSealFile).find((seal) => seal !== null) ?? null;
}

function readSealFile(path: string): FileSeal | null {
  const bytes = readIfPossible(path);
  if (!bytes || bytes.length < headSize * 4 || bytes.length % 4 !== 0) return null;
  const numbers = new Uint32Array(new Uint8Array(bytes).buffer);
  const [loggedBytes = 0, opposite = 0, sum, version = 0, isChecked, copiedRecords = 0] = numbers;
  if (sum !== sumOfRest(numbers)) return null;
  return {
    loggedBytes: opposite === ~loggedBytes >>> 0 ? loggedBytes : 0,
    version, isChecked: isChecked === 1, copiedRecords, sums: numbers.subarray(headSize),
  };
}

export function writeSeal(path: string, { loggedBytes, version, isChecked, copiedRecords, sums }: FileSeal): void {
  const numbers = new Uint32Array(headSize + sums.length);
  numbers.set([loggedBytes, ~loggedBytes, 0, version, Number(isChecked), copiedRecords]);
  numbers.set(sums, headSize);
  numbers[markSize] = sumOfRest(numbers);
  const [seal = "", copy = ""] = sealsOf(path);
  writeFileAtomically(seal, new Uint8Array(numbers.buffer), 0o600);
  copyFileSync(seal, copy);
}

/** Isn't forced to the disk: after a power cut it may tell of less than the log holds, never of more. */
export function noteLoggedBytes(path: string, loggedBytes: number): void {
  const file = openSync(sealsOf(path)[0] ?? "", "r+");
  try {
    writeSync(file, Uint32Array.of(loggedBytes, ~loggedBytes), 0, markSize * 4, 0);
  } finally {
    closeSync(file);
  }
}

function sumOfRest(numbers: Uint32Array): number {
  return crc32(new Uint8Array(numbers.buffer, (markSize + 1) * 4));
}

function readIfPossible(path: string): Buffer | null {
  try {
    return readFileSync(path);
  } catch {
    return null;
  }
}
