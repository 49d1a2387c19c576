import { chmodSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Database } from "node-sqlite3-wasm";
import { isSound } from "./database.ts";
import { FilesAtWork } from "./files-at-work.ts";
import { forgetEarlierCopies } from "./repair/earlier-copies.ts";

/** Where this host keeps everything. */
export interface DataFolder {
  readonly path: string;
  readonly database: Database;
  /** What the owner should know about the start. */
  readonly notices: readonly string[];
  close(): void;
}

/** Throws, with a reason for the owner, when another host uses the folder or it can't be written. */
export function openDataFolder(path: string): DataFolder {
  try {
    return openFolder(path);
  } catch (error) {
    const { code = "", message } = error as NodeJS.ErrnoException;
    const isFull = code === "ENOSPC" || /disk is full/i.test(message);
    const isClosed = /^E[A-Z]+$/.test(code) || /readonly|can't write|unable to open|permission denied/i.test(message);
    if (!isFull && !isClosed) throw error;
    const [reason, remedy] = isFull ? ["The disk is full", "Make some room"] : ["The studio can't write there", "Give yourself the right to"];
    throw new Error(`The data folder ${path} can't be used. ${reason}. ${remedy}, or choose another folder with DARAVOR_HOME.`, { cause: error });
  }
}

function openFolder(path: string): DataFolder {
  mkdirSync(path, { recursive: true });
  chmodSync(path, 0o700);
  const files = new FilesAtWork(path);
  forgetEarlierCopies(join(path, "studio.db"));
  return { path, database: files.database, notices: files.notice ? [files.notice] : [], close: () => files.close(isSound) };
}
