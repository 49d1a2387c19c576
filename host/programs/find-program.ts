import { accessSync, constants } from "node:fs";
import { delimiter, isAbsolute, join } from "node:path";

/** An installed program: the first of these commands on the path, else the first of its usual places. */
export function findProgram(
  commands: readonly string[],
  usualPaths: readonly string[],
  environment: NodeJS.ProcessEnv = process.env,
): string | null {
  const folders = (environment["PATH"] ?? "").split(delimiter).filter(isAbsolute);
  const endings = process.platform === "win32" ? [".exe"] : [""];
  const onPath = commands.flatMap((name) => folders.flatMap((folder) => endings.map((ending) => join(folder, name + ending))));
  return [...onPath, ...usualPaths].find(isExecutable) ?? null;
}

/** Not the folders of `PATH`: a project's own may be among them. */
const systemFolders = ["/usr/bin", "/bin", "/usr/sbin", "/sbin", "/run/current-system/sw/bin", "/usr/local/bin", "/opt/homebrew/bin"];

/** One of the system's own programs. */
export function findSystemProgram(name: string): string | null {
  return findProgram([], systemFolders.map((place) => join(place, name)));
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
