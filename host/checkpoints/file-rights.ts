import type { Stats } from "node:fs";

/** A file's path and its mode. */
export type FileRights = [path: string, mode: number];

/** Git knows only whether a file can be run. */
export function usualRights(canBeRun: boolean): number {
  return canBeRun ? 0o755 : 0o644;
}

export function unusualRights(files: ReadonlyMap<string, Stats>): FileRights[] {
  return [...files].flatMap(([path, file]) => {
    const mode = file.mode & 0o777;
    return file.isFile() && mode !== usualRights((mode & 0o100) !== 0) ? [[path, mode]] : [];
  });
}
