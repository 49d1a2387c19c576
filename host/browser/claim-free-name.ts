import { open } from "node:fs/promises";
import { join, parse } from "node:path";

/** Makes an empty file under the first name that is free, so that nobody else can take it. */
export async function claimFreeName(folder: string, wantedName: string): Promise<string> {
  const { name, ext } = parse(wantedName);
  for (let copy = 0; ; copy++) {
    const path = join(folder, copy === 0 ? wantedName : `${name} (${copy})${ext}`);
    try {
      await (await open(path, "wx")).close();
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}
