import { readdirSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { readSeal } from "./file-seal.ts";
import { StoredPages } from "./stored-pages.ts";

/** What the owner's first visit leaves in the data folder. */
const trace = "browser-sessions";
/** Neither a lock nor a journal, which a start leaves that was killed at once. */
const besideDatabase = /^(?:-wal|\.(?:last-good|seal|earlier|damaged).*)$/;

/** Whether the files are other than the studio has left them. Their library would begin anew with some, and take others for sound. */
export function isDamaged(path: string): boolean {
  const isEmpty = sizeOf(path) === 0;
  const seal = readSeal(path);
  if (isEmpty && !seal) return wasStudioHere(path);
  const pages = new StoredPages(path, seal);
  pages.close();
  return isEmpty || pages.isLogDamaged || pages.damaged.size > 0;
}

function wasStudioHere(path: string): boolean {
  const [folder, file] = [dirname(path), basename(path)];
  return readdirSync(folder).some((name) => {
    return name === trace || (name.startsWith(file) && besideDatabase.test(name.slice(file.length)) && sizeOf(join(folder, name)) > 0);
  });
}

function sizeOf(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.size ?? 0;
}
