import { readdir, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { listRepoFiles } from "../coder/repo-files.ts";
import { unfinishedFile } from "../data/atomic-file.ts";

/** Another studio may be writing in the same project just now. */
const longestWriteMs = 1000;

/** Removes what a killed host has left in the middle of its writes. */
export async function removeUnfinishedFiles(dataFolder: string, projectFolders: readonly string[]): Promise<void> {
  const unfinished: string[] = [];
  const look = (folder: string, paths: readonly string[]) => {
    unfinished.push(...paths.filter((path) => unfinishedFile.test(basename(path))).map((path) => join(folder, path)));
  };
  look(dataFolder, await readdir(dataFolder).catch(() => []));
  for (const folder of [join(dataFolder, "bots"), ...projectFolders]) look(folder, await listRepoFiles(folder));
  if (unfinished.length > 0) await pause(longestWriteMs, undefined, { ref: false });
  for (const path of unfinished) await rm(path, { force: true }).catch(() => {});
}
