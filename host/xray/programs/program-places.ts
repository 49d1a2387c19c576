import { readdir, readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";
import { findProgram } from "../../programs/find-program.ts";

/** Where a machine has its programs. */
export interface ProgramPlaces {
  environment: NodeJS.ProcessEnv;
  /** On Linux: the folders with the entries of the start menu. */
  menuFolders: string[];
  /** Each holds a folder for every program, or for every maker. */
  installFolders: string[];
}

export function placesOf(platform: NodeJS.Platform, environment: NodeJS.ProcessEnv): ProgramPlaces {
  const home = homedir();
  if (platform === "win32") {
    const own = environment["LOCALAPPDATA"] ?? join(home, "AppData/Local");
    const installFolders = [environment["ProgramFiles"], environment["ProgramFiles(x86)"], join(own, "Programs"), own];
    return { environment, menuFolders: [], installFolders: installFolders.filter((folder) => folder !== undefined) };
  }
  if (platform === "darwin") {
    return { environment, menuFolders: [], installFolders: ["/Applications", join(home, "Applications"), "/System/Applications"] };
  }
  const shared = (environment["XDG_DATA_DIRS"] || "/usr/local/share:/usr/share").split(delimiter);
  return {
    environment,
    menuFolders: [join(home, ".local/share"), ...shared].map((folder) => join(folder, "applications")),
    installFolders: ["/opt", "/usr/lib", "/usr/share", "/snap", "/var/lib/flatpak/app"],
  };
}

/** Files and folders that may be the program, the likeliest first. */
export async function* findPlacesOf(program: string, { environment, menuFolders, installFolders }: ProgramPlaces): AsyncGenerator<string> {
  const small = program.toLowerCase();
  const command = findProgram([program, small, small.replace(/\s+/g, "-")], [], environment);
  if (command) yield command;
  yield* await findInMenus(program, menuFolders, environment);
  for (const folder of installFolders) {
    const inside = await foldersIn(folder);
    yield* bestFirst(inside, program);
    const deeper = await Promise.all(inside.map(({ path }) => foldersIn(path)));
    yield* bestFirst(deeper.flat(), program);
  }
}

/** 0 for names that have nothing in common. */
function likenessOf(one: string, other: string): number {
  const [left = "", right = ""] = [one, other].map((name) => name.toLowerCase().replace(/\.(?:app|appimage|exe)$/, "").replace(/[^\p{L}\p{N}]/gu, ""));
  if (left && left === right) return 3;
  const [short = "", long = ""] = [left, right].toSorted((a, b) => a.length - b.length);
  if (short.length < 3) return 0;
  return long.startsWith(short) ? 2 : Number(long.includes(short));
}

export interface Named {
  name: string;
  path: string;
}

/** The paths of those that are named like one of the wanted. */
export function bestFirst(found: readonly Named[], ...wanted: string[]): string[] {
  const rated = found.map(({ name, path }) => ({ path, likeness: Math.max(...wanted.map((other) => likenessOf(name, other))) }));
  return rated.filter(({ likeness }) => likeness > 0).toSorted((one, other) => other.likeness - one.likeness).map(({ path }) => path);
}

async function foldersIn(folder: string): Promise<Named[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries.filter((entry) => entry.isDirectory()).map(({ name }) => ({ name, path: join(folder, name) }));
}

async function findInMenus(program: string, folders: readonly string[], environment: NodeJS.ProcessEnv): Promise<string[]> {
  const entries = await Promise.all(folders.map(async (folder) => {
    const files = (await readdir(folder).catch(() => [])).filter((file) => file.endsWith(".desktop"));
    return Promise.all(files.map((file) => readFile(join(folder, file), "utf8").catch(() => "")));
  }));
  const programs = entries.flat().flatMap((text) => {
    const [, name = ""] = /^Name=(.+)$/m.exec(text) ?? [];
    // Some set variables first.
    const [, quoted, plain = ""] = /^Exec=(?:env\s+)?(?:\w+=\S*\s+)*(?:"([^"]+)"|(\S+))/m.exec(text) ?? [];
    const command = quoted ?? plain;
    const path = command.startsWith("/") ? command : findProgram([command], [], environment);
    return path ? [{ name, path }] : [];
  });
  return bestFirst(programs, program);
}
