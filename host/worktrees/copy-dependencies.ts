import { constants } from "node:fs";
import { copyFile, link, lstat, mkdir, readdir, readlink, symlink } from "node:fs/promises";
import { dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import { madeFolders } from "../coder/repo-files.ts";

const dependencyFolders = new Set(["node_modules", "vendor"]);
/** What servers keep there between runs: two at a time would get in each other's way. */
const ownOfEach = new Set([".vite", ".cache", ".vite-temp"]);
/** Deep enough for "apps/shop/node_modules". */
const deepest = 3;
const foldersAtOnce = 32;

/**
 * What a project's package manager has installed, in another folder beside the same files. It takes no room: the disk shares the
 * content, or where it can't, the files themselves. What writes into such a file then changes it for the project as well.
 */
export async function copyDependencies(from: string, to: string): Promise<void> {
  const bring = cheapestCopy();
  for (const { path, isLink } of await findDependencies(from)) {
    // What git keeps has come with the other files.
    const isThere = await lstat(join(to, path)).then(() => true, () => false);
    if (isThere) continue;
    await mkdir(dirname(join(to, path)), { recursive: true });
    await (isLink ? copyLink(from, to, path) : copyFolder({ from, to, bring }, path));
  }
}

interface Copying {
  from: string;
  to: string;
  bring: (from: string, to: string) => Promise<void>;
}

async function findDependencies(root: string): Promise<{ path: string; isLink: boolean }[]> {
  const found: { path: string; isLink: boolean }[] = [];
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

/** A disk that can't share content says so at the first file. */
function cheapestCopy(): Copying["bring"] {
  const clone = (from: string, to: string) => copyFile(from, to, constants.COPYFILE_FICLONE_FORCE);
  const ways = [clone, link, copyFile];
  return async (from, to) => {
    for (;;) {
      const [way] = ways;
      try {
        return await way?.(from, to);
      } catch (error) {
        if (way === copyFile) throw error;
        if (way === ways[0]) ways.shift();
      }
    }
  };
}

async function copyFolder({ from, to, bring }: Copying, top: string): Promise<void> {
  let folders = [top];
  while (folders.length > 0) {
    const some = folders.splice(0, foldersAtOnce);
    const deeper = await Promise.all(some.map(async (folder) => {
      await mkdir(join(to, folder), { recursive: true });
      const entries = await readdir(join(from, folder), { withFileTypes: true });
      await Promise.all(entries.map(async (entry) => {
        const path = join(folder, entry.name);
        if (entry.isFile()) await bring(join(from, path), join(to, path));
        else if (entry.isSymbolicLink()) await copyLink(from, to, path);
      }));
      return entries.filter((entry) => entry.isDirectory() && !ownOfEach.has(entry.name)).map(({ name }) => join(folder, name));
    }));
    folders = [...folders, ...deeper.flat()];
  }
}

/** One to another folder of the project leads to the copy's own. */
async function copyLink(from: string, to: string, path: string): Promise<void> {
  const target = await readlink(join(from, path));
  const way = relative(from, resolve(from, target));
  const isWithin = isAbsolute(target) && way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
  await symlink(isWithin ? join(to, way) : target, join(to, path), isAbsolute(target) ? "junction" : undefined);
}
