import { mkdirSync, readdirSync, realpathSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, isAbsolute, join, relative, sep } from "node:path";
import { projectSlug } from "#common/projects/new-project-record.ts";
import type { FolderToChoose } from "#common/operations/project-file-operations.ts";
import { plainly } from "#common/text/plainly.ts";
import { realPathOf } from "./path-in-folder.ts";

/** Below the owner's home these hold sign-ins and keys. */
const privateFolder = /^(?:\..*|AppData|Library)$/i;

/** With all that lies in them, they belong to the system and its programs. */
const systemFolders = [
  "/bin", "/boot", "/dev", "/etc", "/lib", "/lib64", "/proc", "/run/secrets", "/run/user", "/sbin", "/sys", "/usr/bin", "/usr/lib", "/usr/sbin", "/usr/share",
  "/var/backups", "/var/cache", "/var/db", "/var/lib", "/var/log", "/var/mail", "/var/root", "/var/spool", "/Library", "/System",
  ...["SystemRoot", "ProgramData", "ProgramFiles", "ProgramFiles(x86)"].flatMap((name) => process.env[name] ?? []),
];
/** Projects may well lie in these. */
const sharedFolders = ["/Applications", "/Users", "/Volumes", "/home", "/media", "/mnt", "/opt", "/private", "/run", "/srv", "/tmp", "/usr", "/usr/local", "/var", "/var/tmp"];

/**
 * The real path of a folder that may become a project's, for everything in it can then be read and written. Throws for
 * what isn't there, and for folders that hold the owner's, the system's or the studio's own secrets.
 */
export function openableFolder(path: string, dataFolder: string): string {
  const folder = isAbsolute(path) ? realPathOf(path) : null;
  if (!folder || !statSync(folder).isDirectory()) throw new Error(`There is no folder "${path}" on this computer.`);
  const studio = realPathOf(dataFolder) ?? dataFolder;
  if (isInside(folder, projectsFolderIn(studio))) return folder;
  const home = realPathOf(homedir()) ?? homedir();
  if (holdsMore(folder, [home, studio])) throw new Error(`"${path}" holds far more than one project, private files too. Choose the project's own folder.`);
  if (!isInside(folder, home) && systemFolders.some((place) => isWithin(folder, realPathOf(place)))) {
    throw new Error(`"${path}" belongs to the system and its programs. Choose the project's own folder.`);
  }
  const [topFolder = ""] = isInside(folder, home) ? relative(home, folder).split(sep) : [];
  if (isInside(folder, studio) || privateFolder.test(topFolder)) {
    throw new Error(`Programs keep sign-ins and keys in "${path}". Choose a folder outside of it.`);
  }
  return folder;
}

function holdsMore(folder: string, privatePlaces: readonly string[]): boolean {
  return sharedFolders.some((place) => realPathOf(place) === folder) || privatePlaces.some((place) => isWithin(place, folder));
}

/** A folder with those in it that may become a project's, or lead to one: the others aren't told. */
export function folderToChoose(path: string, dataFolder: string): FolderToChoose {
  const mayBecome = (place: string) => {
    try {
      return openableFolder(place, dataFolder) !== "";
    } catch {
      return false;
    }
  };
  const leadsOn = (place: string) => {
    const real = realPathOf(place);
    return mayBecome(place) || (real !== null && holdsMore(real, [realPathOf(homedir()) ?? homedir()]));
  };
  const folder = isAbsolute(path) ? realPathOf(path) : null;
  if (!folder || !leadsOn(folder)) throw new Error(`"${path}" can't be looked through.`);
  const folders = readdirSync(folder).filter((name) => !name.startsWith(".")).map((name) => ({ name, path: join(folder, name) }));
  const parent = dirname(folder);
  return {
    path: folder,
    ...(parent !== folder && leadsOn(parent) && { parent }),
    mayOpen: mayBecome(folder),
    folders: folders.filter((place) => leadsOn(place.path)).toSorted((one, other) => one.name.localeCompare(other.name, undefined, { numeric: true })),
  };
}

/** What a folder keeps when it is moved or renamed; "" where the system tells of no such thing. */
export function markOfFolder(path: string): string {
  const found = statSync(path, { bigint: true, throwIfNoEntry: false });
  // The number alone may go to another folder as soon as this one is deleted.
  return found?.birthtimeNs ? `${found.ino}:${found.birthtimeNs}` : "";
}

/** A folder that is there, or that a project has lost, belongs to something else: the name gets a number. */
export function makeNewFolder(dataFolder: string, projectName: string, knownPaths: readonly string[]): string {
  const parent = projectsFolderIn(dataFolder);
  mkdirSync(parent, { recursive: true });
  const name = folderNameOf(projectName);
  for (let number = 1; ; number += 1) {
    const path = join(realpathSync.native(parent), number === 1 ? name : `${name}-${number}`);
    if (knownPaths.includes(path)) continue;
    try {
      mkdirSync(path);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}

/** The studio makes a folder for each company that it works for. */
export function isMadeByStudio(folder: string, dataFolder: string): boolean {
  return dirname(folder) === projectsFolderIn(realPathOf(dataFolder) ?? dataFolder);
}

function projectsFolderIn(dataFolder: string): string {
  return join(dataFolder, "projects");
}

function isInside(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return way !== "" && way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

function isWithin(path: string, folder: string | null): boolean {
  return folder !== null && (path === folder || isInside(path, folder));
}

function folderNameOf(name: string): string {
  return projectSlug(plainly(name)).slice(0, 60).replace(/^-|-$/g, "") || "project";
}
