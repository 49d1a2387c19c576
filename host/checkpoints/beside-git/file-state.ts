import { z } from "zod";
import { look } from "../kept-files.ts";

const partSchema = z.object({
  /** What its name adds to the file's own: a database that is open has "-wal" beside it. */
  end: z.string(),
  size: z.number(),
  /** When it was written, in whole milliseconds: no more can be put back. */
  time: z.number(),
  mode: z.number(),
  inode: z.number(),
  /** Tells its content from any other. */
  sign: z.string().optional(),
  copy: z.string().optional(),
});

/** How a file stood, with all that belongs to it. */
export const fileStateSchema = z.array(partSchema).readonly();
export type FilePart = z.infer<typeof partSchema>;
export type FileState = z.infer<typeof fileStateSchema>;

/** What a database needs beside it. The last one it makes anew. */
const ends = ["", "-wal", "-journal"];
export const besideDatabase = ["-wal", "-journal", "-shm"];

const kinds = 0o170000;
const [folderKind, linkKind] = [0o040000, 0o120000];

export function isLink({ mode }: FilePart): boolean {
  return (mode & kinds) === linkKind;
}

export function isFolder(state: FileState | null): boolean {
  return state !== null && ((state[0]?.mode ?? 0) & kinds) === folderKind;
}

/** Null where nothing stands. */
export function standingAt(path: string): FileState | null {
  const parts = ends.flatMap((end) => {
    const stats = look(path + end);
    return stats ? [{ end, size: stats.size, time: Math.round(stats.mtimeMs), mode: stats.mode, inode: stats.ino }] : [];
  });
  if (parts[0]?.end !== "") return null;
  // What happens in a folder says nothing of the folder.
  return isFolder(parts) ? [{ ...parts[0], size: 0, time: 0 }] : parts;
}

/** Whether nobody has written there in between. */
export function isUntouched(before: FileState | null, now: FileState | null): boolean {
  return isAlike(before, now, ({ end, size, time, mode, inode }) => [end, size, time, mode, inode]);
}

export function isSameContent(one: FileState | null, other: FileState | null): boolean {
  return isAlike(one, other, ({ end, size, mode, sign }) => [end, size, mode, sign]);
}

function isAlike(one: FileState | null, other: FileState | null, factsOf: (part: FilePart) => readonly unknown[]): boolean {
  return JSON.stringify(one && one.map(factsOf)) === JSON.stringify(other && other.map(factsOf));
}

export function sizeOf(state: FileState): number {
  return state.reduce((sum, { size }) => sum + size, 0);
}
