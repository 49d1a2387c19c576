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

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
