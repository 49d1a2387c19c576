/*
 * Stops with an error before git runs into a named pipe among the files it reads by itself.
 */
import { statSync } from "node:fs";
import { join } from "node:path";

const readUnasked = [".gitignore", ".gitattributes", ".gitmodules", ".git/config", ".git/info/exclude", ".git/info/attributes"];

/** Git would wait for ever for what comes through it. */
export function refusePipes(folder: string): void {
  const pipe = readUnasked.find((name) => isPipe(join(folder, name)));
  if (pipe) throw new Error(`"${pipe}" is a pipe, and git would never finish reading it. Remove it first.`);
}

function isPipe(path: string): boolean {
  try {
    // Follows links, so a link to a pipe counts too. A missing file throws, and is none.
    return statSync(path).isFIFO();
  } catch {
    return false;
  }
}
