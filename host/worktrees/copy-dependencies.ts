import { constants, copyFileSync, existsSync, linkSync, mkdirSync, readdirSync, readlinkSync, symlinkSync } from "node:fs";
import { copyFile, readdir } from "node:fs/promises";
import { dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import { setImmediate } from "node:timers/promises";
import { madeFolders } from "../coder/repo-files.ts";

const dependencyFolders = new Set(["node_modules", "vendor"]);
/** What servers keep there between runs: two at a time would get in each other's way. */
const ownOfEach = new Set([".vite", ".vite-temp", ".cache"]);
/** Builds and installers write into these as they stand. */
const writtenInPlace = new Set([".prisma", ".package-lock.json"]);
/** Deep enough for "apps/shop/node_modules". */
const deepest = 3;

/**
 * What a project's package manager has installed, in another folder beside the same files. It takes no room: the disk shares the
 * content, or where it can't, the files themselves. What writes into such a file then changes it for the project as well, but for
 * those that are known to be written to.
 */
export async function copyDependencies(from: string, to: string): Promise<void> {
  for (const { path, isLink } of await findDependencies(from)) {
    // What git keeps has come with the other files.
    if (existsSync(join(to, path))) continue;
    mkdirSync(dirname(join(to, path)), { recursive: true });
    if (isLink) copyLink(from, to, path);
    else await copyFolder(from, to, path);
  }
}

interface Dependencies {
  path: string;
  isLink: boolean;
}

async function findDependencies(root: string): Promise<Dependencies[]> {
  const found: Dependencies[] = [];
  let folders = [""];
  for (let depth = 0; depth <= deepest; depth += 1) {
    const lists = await Promise.all(folders.map(async (path) => {
      const entries = await readdir(join(root, path), { withFileTypes: true }).catch(() => []);
      return entries.filter((entry) => !entry.isFile()).map((entry) => ({ name: entry.name, path: join(path, entry.name), isLink: entry.isSymbolicLink() }));
    }));
    found.push(...lists.flat().filter(({ name }) => dependencyFolders.has(name)));
    folders = lists.flat().filter(({ name, isLink }) => !isLink && !madeFolders.has(name)).map(({ path }) => path);
  }
  return found;
}

/** One by one, tens of thousands of links take half the time that they do at once. */
async function copyFolder(from: string, to: string, top: string): Promise<void> {
  const bring = cheapestCopy();
  const copies = new Set<string>();
  const folders = [top];
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    mkdirSync(join(to, folder));
    for (const entry of readdirSync(join(from, folder), { withFileTypes: true })) {
      const path = join(folder, entry.name);
      const isCopy = copies.has(folder) || writtenInPlace.has(entry.name);
      if (isCopy) copies.add(path);
      if (entry.isFile()) await (isCopy ? copyFile : bring)(join(from, path), join(to, path));
      else if (entry.isSymbolicLink()) copyLink(from, to, path);
      else if (entry.isDirectory() && !ownOfEach.has(entry.name)) folders.push(path);
    }
    // Others get their turn.
    await setImmediate();
  }
}

type Copy = (from: string, to: string) => unknown;

/** What the disk can't do, it says at the first file. */
function cheapestCopy(): Copy {
  const clone: Copy = (from, to) => copyFileSync(from, to, constants.COPYFILE_FICLONE_FORCE);
  const ways: Copy[] = [clone, linkSync, copyFile];
  return async (from, to) => {
    for (;;) {
      try {
        return await ways[0]?.(from, to);
      } catch (error) {
        if (ways.length === 1) throw error;
        ways.shift();
      }
    }
  };
}

/** One to another folder of the project leads to the copy's own. */
function copyLink(from: string, to: string, path: string): void {
  const target = readlinkSync(join(from, path));
  const way = relative(from, resolve(from, target));
  const isWithin = isAbsolute(target) && way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
  symlinkSync(isWithin ? join(to, way) : target, join(to, path), isAbsolute(target) ? "junction" : undefined);
}
