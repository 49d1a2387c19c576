import { randomUUID } from "node:crypto";
import {
  accessSync, closeSync, constants, fchmodSync, fsyncSync, openSync, renameSync, rmSync, statSync, writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";

/** ".PLAN.md.3f0c…": what a kill in the middle of a write leaves behind. */
export const unfinishedFile = /^\..+\.[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/;

/** Replaces a file as a whole: a kill leaves the old text or the new one. Without a mode given, it keeps its own. */
export function writeFileAtomically(path: string, content: string | Uint8Array | ((file: number) => void), mode = modeOf(path)): void {
  const temporary = join(dirname(path), `.${basename(path)}.${randomUUID()}`);
  try {
    const file = openSync(temporary, "wx", mode);
    try {
      if (mode !== undefined) fchmodSync(file, mode);
      if (typeof content === "function") content(file);
      else writeFileSync(file, content);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
  syncFolder(dirname(path));
}

function modeOf(path: string): number | undefined {
  const existing = statSync(path, { throwIfNoEntry: false });
  // A rename would replace a write-protected file all the same.
  if (existing) accessSync(path, constants.W_OK);
  return existing && existing.mode & 0o777;
}

/** Without this a power cut can undo the rename. */
function syncFolder(path: string): void {
  if (process.platform === "win32") return;
  const folder = openSync(path, "r");
  try {
    fsyncSync(folder);
  } finally {
    closeSync(folder);
  }
}
