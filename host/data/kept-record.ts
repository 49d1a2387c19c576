import { existsSync, readFileSync, renameSync } from "node:fs";
import { dirname } from "node:path";
import { crc32 } from "node:zlib";
import { writeFileAtomically } from "./atomic-file.ts";
import { keepNotice } from "./data-notice.ts";
import { readJsonRecord } from "./read-json-record.ts";

/** Beside a small file that the studio can't do without. */
export function keptCopyOf(path: string): string {
  return `${path}.last-good`;
}

/** By path, as they were last read or written. */
const texts = new Map<string, string>();

/** For what only the owner may read. */
export function writeWithCopy(path: string, text: string): void {
  for (const file of [path, keptCopyOf(path)]) writeFileAtomically(file, text, 0o600);
  texts.set(path, text);
}

/** For a folder that was deleted while the studio was running. */
export function putBackKeptRecords(folder: string): void {
  for (const [path, text] of texts) {
    if (dirname(path) === folder && !existsSync(path) && !path.endsWith(keptCopyOf(""))) putRight(path, text);
  }
}

/** For a file or a copy that is damaged or missing. On a full disk, the other one has to do. */
export function putRight(path: string, text: string): void {
  try {
    writeWithCopy(path, text);
  } catch (error) {
    console.error(`[DaraVor Host] ${path} and its copy could not be put right.`, error);
  }
}

/** What neither a key nor a record can be. */
const unreadable = "?";

/** Null where there is no such file. One that the disk can't read counts as damaged. */
export function readIfThere(path: string): string | null {
  try {
    const text = readFileSync(path, "utf8");
    texts.set(path, text);
    return text;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "ENOENT" ? null : unreadable;
  }
}

export function writeKeptRecord(path: string, record: object): void {
  writeWithCopy(path, textOf(record));
}

/** The record as it was written, if need be from its copy. Null where there is none; one that is lost stays beside it, and the owner hears of that. */
export function readKeptRecord(path: string, nameForOwner: string): Record<string, unknown> | null {
  const records = [path, keptCopyOf(path)].map((file) => readSound(readIfThere(file)));
  const record = records.find((one) => one !== null) ?? null;
  if (record && records.includes(null)) putRight(path, textOf(record));
  if (!record && existsSync(path)) setAside(path, { nameForOwner, dataFolder: dirname(path) });
  return record;
}

interface Told {
  /** It begins the sentence that tells of the loss. */
  nameForOwner: string;
  dataFolder: string;
}

/** What `read` makes of the file; null where there is none. One that it can't read stays beside it, and the owner hears of that. */
export function readOrSetAside<Value>(path: string, read: (text: string) => Value, told: Told): Value | null {
  const text = readIfThere(path);
  if (text === null) return null;
  try {
    return read(text);
  } catch {
    setAside(path, told);
    return null;
  }
}

function setAside(path: string, { nameForOwner, dataFolder }: Told): void {
  const kept = `${path}.damaged-${new Date().toISOString().replace(/[:.]/g, "-")}`;
  try {
    renameSync(path, kept);
    keepNotice(dataFolder, `${nameForOwner} can't be read any more, and begins anew. The damaged file is kept as ${kept}.`);
  } catch (error) {
    console.error(`[DaraVor Host] ${path} is damaged.`, error);
  }
}

function textOf(record: object): string {
  return JSON.stringify({ ...record, sum: sumOf(record) });
}

function readSound(text: string | null): Record<string, unknown> | null {
  const { sum, ...record } = readJsonRecord(text) ?? { sum: null };
  // Older studios wrote none.
  return sum === undefined || sum === sumOf(record) ? record : null;
}

function sumOf(record: object): number {
  return crc32(JSON.stringify(record));
}
