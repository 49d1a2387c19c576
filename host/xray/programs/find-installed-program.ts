/*
 * Finds the file of an installed program from a path or a name, together with the app archive
 * beside it, if there is one. A full path is the only place tried, while a name is looked up in
 * the system's places one after the other, and a folder is searched level by level. The first
 * place that gives an archive or a file with a program's first bytes wins; the first other file is
 * kept in case none does.
 */
import { readdir, realpath, stat } from "node:fs/promises";
import { basename, isAbsolute, join } from "node:path";
import { typedPath } from "../../programs/typed-path.ts";
import { findCompanionArchive, isAppArchive } from "./app-archive.ts";
import { FileParts } from "./file-parts.ts";
import { bestFirst, findPlacesOf, placesOf, type Named, type ProgramPlaces } from "./program-places.ts";

interface FoundProgram {
  resolvedPath: string;
  companionAsarPath?: string;
}

/** How those for Windows, Linux and the Mac begin. */
const programStart = /^(?:4d5a|7f454c46|cffaedfe|cefaedfe|cafebabe)/;
const deepest = 5;
const mostEntries = 3000;

/** Finds a program by its path or its name. Rejects with a reason for the owner. */
export async function findInstalledProgram(query: string, places: ProgramPlaces = placesOf(process.platform, process.env)): Promise<FoundProgram> {
  const wanted = typedPath(query);
  let script: string | undefined;
  for await (const place of isAbsolute(wanted) ? [wanted] : findPlacesOf(wanted, places)) {
    const found = await stat(place).catch(() => null);
    if (!found) continue;
    // Links are resolved because the archive is searched for beside the real file, not beside a
    // link to it.
    const path = found.isDirectory() ? await findProgramIn(place, wanted) : await realpath(place);
    if (path && (isAppArchive(path) || await isProgram(path))) return withArchive(path);
    // Many programs are started by a script that lies elsewhere.
    script ??= path;
  }
  // Reached only when no place gave a real program, so a script in an early place doesn't hide a
  // program in a later one.
  if (script) return withArchive(script);
  throw new Error(isAbsolute(wanted) ? `There is no program at "${wanted}".` : `No program named "${wanted}" was found on this machine. Give its full path.`);
}

function withArchive(resolvedPath: string): FoundProgram {
  const companionAsarPath = isAppArchive(resolvedPath) ? undefined : findCompanionArchive(resolvedPath);
  return { resolvedPath, ...(companionAsarPath && { companionAsarPath }) };
}

/** The one that is named like what is searched for, or like its folder. */
async function findProgramIn(folder: string, wanted: string): Promise<string | undefined> {
  const files: Named[] = [];
  let level = [folder];
  // The number of entries is checked between levels only: a level once begun is read to its end,
  // even past `mostEntries`.
  for (let depth = 0, seen = 0; depth < deepest && level.length > 0 && seen < mostEntries; depth += 1) {
    // A folder that can't be read counts as empty, so it doesn't end the search.
    const lists = await Promise.all(level.map((path) => readdir(path, { withFileTypes: true }).catch(() => [])));
    level = [];
    for (const entry of lists.flat()) {
      const path = join(entry.parentPath, entry.name);
      // A symbolic link is neither file nor directory here, so it isn't followed and can't lead
      // the search in circles.
      if (entry.isFile()) files.push({ name: entry.name, path });
      else if (entry.isDirectory()) level.push(path);
      seen += 1;
    }
  }
  // Opened one at a time in order of their names' fit, so the search ends at the first that begins
  // like a program.
  for (const path of bestFirst(files, basename(wanted), basename(folder))) if (await isProgram(path)) return path;
  return undefined;
}

function isProgram(path: string): Promise<boolean> {
  // For a file shorter than four bytes `at` rejects, and like any failure to read that counts as
  // no program.
  return FileParts.read(path, async (file) => programStart.test((await file.at(0, 4)).toString("hex"))).catch(() => false);
}
