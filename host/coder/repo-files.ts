import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { readdir, readlink, stat } from "node:fs/promises";
import { dirname, join, posix, relative, resolve, sep } from "node:path";
import { pipeline } from "node:stream/promises";
import { normalizeRepoPath } from "#common/projects/repo-path.ts";
import { plainly } from "#common/text/plainly.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { namesIn, runGit } from "./run-git.ts";

/** More than any project has of its own; a backup or a search for secrets leaves nothing out. Only a whole disk has more. */
const mostFiles = 300_000;
const atOnce = 64;

/** What tools put there, not the owner. */
export const madeFolders = new Set([
  "node_modules", ".git", "dist", "build", "out", "target", "coverage", "vendor", "__pycache__", ".pytest_cache", ".mypy_cache", ".ruff_cache", ".tox", ".venv", "venv",
  ".next", ".nuxt", ".svelte-kit", ".turbo", ".vite", ".gradle", ".cache", ".daravor",
]);

/** The files in a folder by their relative paths, those nearer to the top first. */
export async function listRepoFiles(folder: string): Promise<string[]> {
  return (await lookThrough(folder)).files;
}

/** What git keeps, and what is new there. Packages only count where git keeps them. */
const keptByGit = ["ls-files", "-z", "--cached", "--others", "--exclude-standard", "--exclude=node_modules", "--exclude=venv", "--exclude=__pycache__", "--exclude=.*"];

/** All that a program may find there and that no tool has made: also what git knows of folders like "vendor", and where links lead. */
export async function listWithKept(folder: string): Promise<{ files: string[]; links: Record<string, string> }> {
  const [{ files, links }, kept] = await Promise.all([lookThrough(folder), runGit(folder, keptByGit, { needsNoFilters: true }).then(namesIn, () => [])]);
  const made = kept.filter((path) => path.split("/").some((name) => madeFolders.has(name)));
  const ends = await Promise.all(links.map(async (path) => {
    const end = await readlink(join(folder, path)).catch(() => ".");
    return [path, relative(folder, resolve(folder, dirname(path), end)).replaceAll(sep, "/")] as const;
  }));
  return { files: [...files, ...made.filter((path) => !links.includes(path))], links: Object.fromEntries(ends) };
}

async function lookThrough(folder: string): Promise<{ files: string[]; links: string[] }> {
  const [files, links]: [string[], string[]] = [[], []];
  let folders = [""];
  while (folders.length > 0 && files.length < mostFiles) {
    const some = folders.slice(0, atOnce);
    const lists = await Promise.all(some.map((path) => readdir(join(folder, path), { withFileTypes: true }).catch(() => [])));
    folders = folders.slice(atOnce);
    lists.forEach((entries, index) => {
      for (const entry of entries.toSorted((one, other) => (one.name < other.name ? -1 : 1))) {
        const path = posix.join(some[index] ?? "", entry.name);
        // In a worktree, git's own folder is a file.
        if (entry.isFile() && entry.name !== ".git") files.push(path);
        else if (entry.isDirectory() && !madeFolders.has(entry.name)) folders.push(path);
        else if (entry.isSymbolicLink()) links.push(path);
      }
    });
  }
  return { files, links };
}

/** Those with the text in their path, else with all its words: first where the file's own name begins with it, then where it holds it. */
export function findFiles(files: readonly string[], query: string, folder: string): string[] {
  const path = normalizeRepoPath(query);
  const start = `${normalizeRepoPath(folder)}/`;
  const text = plainly(path.startsWith(start) ? path.slice(start.length) : path);
  const found = findAll(files, [text]);
  const words = wordsIn(text);
  return found.length > 0 || words.length < 2 ? found : findAll(files, words);
}

function findAll(files: readonly string[], parts: readonly string[]): string[] {
  const ranked: string[][] = [[], [], []];
  for (const file of files) {
    const path = plainly(file);
    if (parts.every((part) => path.includes(part))) ranked[rankOf(path.slice(path.lastIndexOf("/") + 1), parts)]?.push(file);
  }
  return ranked.flat();
}

function rankOf(name: string, parts: readonly string[]): number {
  if (!parts.every((part) => name.includes(part))) return 2;
  return name.startsWith(parts[0] ?? "") ? 0 : 1;
}

/** When each of the folder's files was written last. */
export async function fileTimes(folder: string): Promise<Map<string, number>> {
  const files = await listRepoFiles(folder);
  const times = new Map<string, number>();
  for (let start = 0; start < files.length; start += atOnce) {
    const some = files.slice(start, start + atOnce);
    const found = await Promise.all(some.map((file) => stat(join(folder, file)).then(({ mtimeMs }) => mtimeMs, () => 0)));
    some.forEach((file, index) => times.set(file, found[index] ?? 0));
  }
  return times;
}

/** One hash over all the files, made of a hash of each. */
export async function hashFiles(folder: string, files: readonly string[]): Promise<{ rootHash: string; merkleMs: number }> {
  const startedAt = Date.now();
  const root = createHash("sha256");
  for (const [file, hash] of await hashEach(folder, files)) root.update(`${file}\0${hash}\n`);
  return { rootHash: root.digest("hex"), merkleMs: Date.now() - startedAt };
}

/** In the order of the files; "" for one that isn't there. */
export async function hashEach(folder: string, files: readonly string[]): Promise<Map<string, string>> {
  const hashes = new Map<string, string>();
  for (let start = 0; start < files.length; start += atOnce) {
    const some = files.slice(start, start + atOnce);
    const found = await Promise.all(some.map((file) => hashFile(join(folder, file))));
    some.forEach((file, index) => hashes.set(file, found[index] ?? ""));
  }
  return hashes;
}

/** "" for a file that can't be read. */
async function hashFile(path: string): Promise<string> {
  const hash = createHash("sha256");
  return pipeline(createReadStream(path), hash).then(() => hash.digest("hex"), () => "");
}
