import { existsSync, readdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import type { DataFolder } from "../data/data-folder.ts";
import { mediaTypeOfFile } from "./media-types.ts";

/** Long enough for a file that waits in an open window to be sent, and for a deleted chat that comes back. */
const waitMs = 30 * 24 * 60 * 60_000;
/** Sound may be the voice that the settings name, which only the page knows; and so may a file of no known type. */
const removable = /^(?:image|video|application)\//;
const filesOfMessages = `
  SELECT DISTINCT json_extract(file.value, '$.filePath') AS path
  FROM chat_messages, json_each(message, '$.attachments') AS file WHERE instr(message, '"filePath"')
`;

/** Removes old pictures, films and documents that no message names any more, archived ones included. */
export function removeForgottenFiles(folder: string, data: Pick<DataFolder, "path" | "database">): void {
  try {
    for (const path of findForgottenFiles(folder, data)) rmSync(path, { force: true });
  } catch (error) {
    console.error("[DaraVor Host] old attachments could not be removed", error);
  }
}

function findForgottenFiles(folder: string, { path: dataFolder, database }: Pick<DataFolder, "path" | "database">): string[] {
  // A database that was set aside may still be taken back, with messages that name them.
  const hasOthers = readdirSync(dataFolder).some((name) => /\.(?:damaged|earlier)-/.test(name));
  if (hasOthers || !existsSync(folder)) return [];
  const isOld = (name: string) => Date.now() - statSync(join(folder, name)).mtimeMs > waitMs;
  const old = readdirSync(folder).filter((name) => removable.test(mediaTypeOfFile(name)) && isOld(name));
  if (old.length === 0) return [];
  // By name alone: the data folder may have been moved.
  const named = new Set(database.all(filesOfMessages).map(({ path }) => String(path).split(/[\\/]/).at(-1)));
  return old.filter((name) => !named.has(name)).map((name) => join(folder, name));
}
