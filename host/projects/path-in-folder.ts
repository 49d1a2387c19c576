import { lstatSync, realpathSync } from "node:fs";
import { basename, dirname, join, relative, sep } from "node:path";

const deviceOnWindows = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)|[:*?"<>|]|[. ]$/i;

/**
 * The real path that a relative one means in a folder, which is given by its real path itself. The file may be yet to
 * be made. Throws for every way out of the folder, links included.
 */
export function pathInFolder(folder: string, relativePath: string): string {
  const refusal = new Error(`"${relativePath}" is no path inside the project folder.`);
  const segments = relativePath.split(/[\\/]/);
  const isAbsolute = segments[0] === "" || /^[a-z]:/i.test(relativePath);
  const names = segments.filter((segment) => segment !== "" && segment !== ".");
  if (isAbsolute || names.length === 0 || names.includes("..") || relativePath.includes("\0")) throw refusal;
  if (process.platform === "win32" && names.some((name) => deviceOnWindows.test(name))) throw refusal;

  const missing: string[] = [];
  let existing = join(folder, ...names);
  while (!lstatSync(existing, { throwIfNoEntry: false })) {
    missing.unshift(basename(existing));
    existing = dirname(existing);
  }
  const real = realPathOf(existing);
  if (real !== folder && !real?.startsWith(folder + sep)) throw refusal;
  return join(real, ...missing);
}

/** The file that a path leads to, as the folder names it. A link's own name tells nothing of what is read through it. */
export function realNameIn(folder: string, relativePath: string): string {
  return relative(folder, pathInFolder(folder, relativePath));
}

/** Null for a link that leads nowhere. */
export function realPathOf(path: string): string | null {
  try {
    return realpathSync.native(path);
  } catch {
    return null;
  }
}
