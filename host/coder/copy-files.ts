import { constants } from "node:fs";
import { copyFile, mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";

const atOnce = 32;

/** Copies files of a folder to the same places in another one. Those that have gone since are left out. */
export async function copyFiles(from: string, files: readonly string[], to: string): Promise<void> {
  await mkdir(to, { recursive: true });
  for (let start = 0; start < files.length; start += atOnce) {
    await Promise.all(files.slice(start, start + atOnce).map(async (file) => {
      await mkdir(dirname(join(to, file)), { recursive: true });
      await copyFile(join(from, file), join(to, file), constants.COPYFILE_FICLONE).catch(() => {});
    }));
  }
}
