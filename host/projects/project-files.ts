import { existsSync, mkdirSync, readFileSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { planFileNames } from "#common/projects/new-project-record.ts";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { pathInFolder } from "./path-in-folder.ts";

/** The names of the plan files that a project folder holds. */
export function planFilesIn(folder: string): string[] {
  return planFileNames.filter((name) => existsSync(join(folder, name)));
}

/** Null when there is no such file. */
export function readProjectFile(folder: string, relativePath: string): string | null {
  const path = pathInFolder(folder, relativePath);
  // Reading a pipe or a device would never end.
  return statSync(path, { throwIfNoEntry: false })?.isFile() ? readFileSync(path, "utf8") : null;
}

export function writeProjectFile(folder: string, relativePath: string, text: string): void {
  const path = pathInFolder(folder, relativePath);
  mkdirSync(dirname(path), { recursive: true });
  writeFileAtomically(path, text);
  // Coding agents still look for the truth plan under its older name.
  if (path === join(folder, "TRUTH_PLAN.md")) writeFileAtomically(join(folder, "PROJECT_TRUTH.md"), text);
}
