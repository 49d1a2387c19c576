import { existsSync, mkdirSync, readFileSync, statSync } from "node:fs";
import { dirname, join, relative, sep } from "node:path";
import type { FileTime } from "#common/operations/project-file-operations.ts";
import { planFileNames } from "#common/projects/new-project-record.ts";
import { decodeText } from "#common/text/decode-text.ts";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { pathInFolder } from "./path-in-folder.ts";

const largestRead = 10_000_000;

/** The names of the plan files that a project folder holds. */
export function planFilesIn(folder: string): string[] {
  return planFileNames.filter((name) => existsSync(join(folder, name)));
}

/** Null when there is no such file. */
export function readProjectFile(folder: string, relativePath: string): string | null {
  return readBytes(folder, relativePath)?.toString() ?? null;
}

/** The same for who only reads: many a bank's list isn't in UTF-8. What is written back must not begin with this. */
export function readProjectText(folder: string, relativePath: string): string | null {
  const bytes = readBytes(folder, relativePath);
  return bytes && decodeText(bytes);
}

function readBytes(folder: string, relativePath: string): Buffer | null {
  const path = pathInFolder(folder, relativePath);
  const file = statSync(path, { throwIfNoEntry: false });
  // Reading a pipe or a device would never end.
  if (!file?.isFile()) return null;
  if (file.size > largestRead) throw new Error(`${relativePath} is too large to be read as a whole: ${Math.round(file.size / 1_000_000)} MB.`);
  return readFileSync(path);
}

/** Null for a file that isn't there, or can't be read as a whole. */
export function readOrNull(folder: string, file: string): string | null {
  try {
    return readProjectFile(folder, file);
  } catch {
    return null;
  }
}

/** Null for a file that isn't there. */
export function readTime(folder: string, file: string): FileTime | null {
  try {
    const { mtimeNs, birthtimeNs } = statSync(pathInFolder(folder, file), { bigint: true });
    // No program writes into a file before that is there. A Mac puts the file's own beginning back to the time that it is given.
    const isBrought = process.platform === "darwin" ? mtimeNs <= birthtimeNs : mtimeNs < birthtimeNs;
    return { writtenAt: Number(mtimeNs / 1000n) / 1000, isBrought };
  } catch {
    return null;
  }
}

/** "" for such a file. Without the mark that Windows' programs put before UTF-8, at which JSON breaks off. */
export function readIfPossible(folder: string, file: string): string {
  try {
    return readProjectText(folder, file) ?? "";
  } catch {
    return "";
  }
}

export function writeProjectFile(folder: string, relativePath: string, text: string | Uint8Array): void {
  const path = pathInFolder(folder, relativePath);
  // Git runs programs that its own files name.
  const isOfGit = relative(folder, path).split(sep).some((name) => name.toLowerCase() === ".git");
  if (isOfGit) throw new Error(`"${relativePath}" belongs to git, and only git changes it.`);
  mkdirSync(dirname(path), { recursive: true });
  writeFileAtomically(path, text);
  // Coding agents still look for the truth plan under its older name.
  if (path === join(folder, "TRUTH_PLAN.md")) writeFileAtomically(join(folder, "PROJECT_TRUTH.md"), text);
}
