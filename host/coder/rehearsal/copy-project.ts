import { existsSync } from "node:fs";
import { copyFile, mkdir, readdir, readFile, stat, symlink, writeFile } from "node:fs/promises";
import { dirname, extname, join, relative } from "node:path";
import { isHiddenPath } from "#common/guards/programs/plain-paths.ts";
import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { hideEnvSecrets } from "#common/projects/env-secrets.ts";
import { copyFiles } from "../copy-files.ts";
import { madeFolders } from "../repo-files.ts";

interface ProjectCopy {
  folder: string;
  /** Where a file lies as it was when it was copied. */
  beforeOf(file: string): string;
  /** The folders that aren't copied, and are gone there by now. */
  goneFolders(): string[];
}

interface ProjectContents {
  files: readonly string[];
  /** Where each leads, seen from the project. */
  links: Readonly<Record<string, string>>;
}

const mark = "left-out";
const largestLinked = 100_000_000;

/** A copy in `place` in which a command can be tried out: no key stands in it, and nothing leads out. */
export async function copyProject(project: string, { files, links }: ProjectContents, place: string): Promise<ProjectCopy> {
  const [folder, covered] = [join(place, "project"), join(place, "covered")];
  await copyFiles(project, files, folder);
  const fromOutside = (await Promise.all(Object.entries(links).map(([path, target]) => copyLink(project, path, target, folder)))).flat();
  // What has no ending may be a key as well.
  const mayHoldKeys = files.filter((file) => isHiddenPath(file) || extname(file) === "");
  const withKeys = new Set((await Promise.all([...mayHoldKeys, ...fromOutside].map((file) => coverKeys(file, links[file], [folder, covered])))).flat());
  const leftOut = await markLeftOut(project, folder);
  return {
    folder,
    beforeOf: (file) => join(withKeys.has(file) ? covered : project, file),
    goneFolders: () => leftOut.filter((name) => !existsSync(join(folder, name, mark))),
  };
}

/** One that leads out of the project becomes a file, and is given back: nothing may be written through it. */
async function copyLink(project: string, path: string, target: string, folder: string): Promise<string[]> {
  const [from, to] = [join(project, path), join(folder, path)];
  await mkdir(dirname(to), { recursive: true });
  if (!target.startsWith("..") && !target.startsWith("/")) {
    await symlink(relative(dirname(path), target) || ".", to).catch(() => {});
    return [];
  }
  // Reading a pipe might never end.
  const found = await stat(from).catch(() => null);
  if (!found?.isFile() || found.size > largestLinked) return [];
  return copyFile(from, to).then(() => [path], () => []);
}

/** Whoever judges the command reads what it writes. `target`: where a link has led. Gives the file back where it holds keys; it is then the same in all `folders`. */
async function coverKeys(file: string, target: string | undefined, folders: readonly [copy: string, ...string[]]): Promise<string[]> {
  const text = await readFile(join(folders[0], file), "utf8").catch(() => "");
  const isKey = holdsOnlySecrets(target ?? file, text) || (target !== undefined && isHiddenPath(target.replace(/^(?:\.\.\/)+/, "")));
  const shown = isKey ? "•••\n" : isEnvFile(file) ? hideEnvSecrets(text) : text;
  if (shown === text) return [];
  await Promise.all(folders.map(async (folder) => {
    await mkdir(dirname(join(folder, file)), { recursive: true });
    await writeFile(join(folder, file), shown);
  }));
  return [file];
}

/** Git's own folder, packages and what tools have built aren't copied, but whether they go is seen. */
async function markLeftOut(project: string, folder: string): Promise<string[]> {
  const names = (await readdir(project)).filter((name) => madeFolders.has(name));
  await Promise.all(names.map(async (name) => {
    await mkdir(join(folder, name), { recursive: true });
    await writeFile(join(folder, name, mark), "");
  }));
  return names;
}
