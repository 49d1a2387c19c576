import { existsSync, readdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import type { Database } from "node-sqlite3-wasm";
import { mediaTypeOfFile } from "./media-types.ts";

/** Long enough for a file that waits in an open window to be sent, and for a deleted chat that comes back. */
const waitMs = 30 * 24 * 60 * 60_000;
/** Sound may be the voice that the settings name, of which only the page knows; what it is of other files isn't certain. */
const removable = /^(?:image|video|application)\//;
const filesOfMessages = `
  SELECT DISTINCT json_extract(file.value, '$.filePath') AS path
  FROM chat_messages, json_each(message, '$.attachments') AS file WHERE instr(message, '"filePath"')
`;

/** Removes old pictures, films and documents that no message names any more, archived ones included. */
export function removeForgottenFiles(folder: string, database: Database): void {
  if (!existsSync(folder)) return;
  const isOld = (name: string) => Date.now() - statSync(join(folder, name)).mtimeMs > waitMs;
  const old = readdirSync(folder).filter((name) => removable.test(mediaTypeOfFile(name)) && isOld(name));
  if (old.length === 0) return;
  // By name alone: the data folder may have been moved.
  const named = new Set(database.all(filesOfMessages).map(({ path }) => String(path).split(/[\\/]/).at(-1)));
  for (const name of old) if (!named.has(name)) rmSync(join(folder, name), { force: true });
}
