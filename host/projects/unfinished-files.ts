import { readdir, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { listRepoFiles } from "../coder/repo-files.ts";
import { unfinishedFile } from "../data/atomic-file.ts";

/** Another studio may be writing in the same project just now. */
const longestWriteMs = 1000;

/** Removes what a killed host has left in the middle of its writes. */
export async function removeUnfinishedFiles(dataFolder: string, botsFolder: string, projectFolders: readonly string[]): Promise<void> {
  const found = (await readdir(dataFolder).catch(() => [])).map((name) => join(dataFolder, name));
  for (const name of await readdir(botsFolder, { recursive: true }).catch(() => [])) found.push(join(botsFolder, name));
  for (const folder of projectFolders) found.push(...(await listRepoFiles(folder)).map((path) => join(folder, path)));
  const unfinished = found.filter((path) => unfinishedFile.test(basename(path)));
  if (unfinished.length > 0) await pause(longestWriteMs, undefined, { ref: false });
  for (const path of unfinished) await rm(path, { force: true }).catch(() => {});
}
