import { readdirSync, type Dirent } from "node:fs";
import { dirname, join } from "node:path";
import { look } from "../kept-files.ts";
import { isMadeFile, isMadeFolder } from "./made-files.ts";

/** A folder with more of them is rarely the owner's own work. */
const mostInFolder = 3000;
const inRepository = /\/\.git(?:\/|$)/;
/** They belong to the database that they stand beside. */
const besideDatabase = /-(?:journal|shm|wal)$/;

interface FoundFiles {
  files: string[];
  /** Folders whose files aren't among them, though no program could make them anew. */
  leftOut: string[];
}

/**
 * The files at some paths and in the folders there, but for what programs can make anew. Where somebody has named them, a repository in
 * such a folder belongs to them as well.
 */
export function findFiles(folder: string, paths: readonly string[], { areNamed = false } = {}): FoundFiles {
  const [found, leftOut] = [new Set<string>(), new Set<string>()];
  const made = new Map<string, boolean>([[".", false], ["..", false]]);
  const isMade = (path: string): boolean => {
    if (!made.has(path)) made.set(path, isMade(dirname(path)) || isMadeFolder(join(folder, path)));
    return made.get(path) === true;
  };

  const filesIn = (top: string): string[] | null => {
    const files: string[] = [];
    const folders = [top];
    for (let path = folders.pop(); path !== undefined; path = folders.pop()) {
      const entries = entriesIn(join(folder, path));
      if (!entries || (!areNamed && entries.some(({ name }) => name === ".git"))) {
        leftOut.add(path);
        continue;
      }
      for (const entry of entries) {
        const name = `${path}/${entry.name}`;
        if (entry.isFile() || entry.isSymbolicLink()) files.push(name);
        else if (entry.isDirectory() && (inRepository.test(name) || !isMade(name))) folders.push(name);
      }
      if (files.length + folders.length > mostInFolder) return null;
    }
    return files;
  };

  for (const path of paths) {
    const standing = look(join(folder, path));
    if (!standing || (!areNamed && isMade(dirname(path)))) continue;
    if (standing.isFile() || standing.isSymbolicLink()) found.add(path);
    if (!standing.isDirectory() || isMade(path)) continue;
    const files = filesIn(path);
    if (!files) leftOut.add(path);
    for (const file of files ?? []) found.add(file);
  }
  const isOfDatabase = (path: string) => besideDatabase.test(path) && found.has(path.replace(besideDatabase, ""));
  return { files: [...found].filter((path) => !isMadeFile(path) && !isOfDatabase(path)), leftOut: [...leftOut] };
}

/** Without those in its folders. */
export function filesDirectlyIn(folder: string): string[] {
  const files = (entriesIn(folder) ?? []).filter((entry) => entry.isFile() && !isMadeFile(entry.name));
  return files.length > mostInFolder ? [] : files.map(({ name }) => name);
}

function entriesIn(folder: string): Dirent[] | null {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return null;
  }
}
