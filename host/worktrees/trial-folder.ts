import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, realpath, rm } from "node:fs/promises";
import { join } from "node:path";
import { CompilerChecks } from "../coder/checks/compiler-gate.ts";
import type { CodeError } from "../coder/checks/code-error.ts";

interface Trial {
  /** It begins empty. */
  folder: string;
  /** Of the files as they stand in the folder now. */
  findTypeErrors: (project?: string) => Promise<CodeError[]>;
}

/** A folder where something is tried before the owner's files change. */
export async function inTrialFolder<Result>(place: string, work: (trial: Trial) => Promise<Result>): Promise<Result> {
  const made = join(place, `trial-${randomUUID()}`);
  await mkdir(made, { recursive: true });
  const folder = await realpath(made);
  // It ends with the folder, for it keeps a compiler running beside it.
  const checks = new CompilerChecks();
  try {
    return await work({ folder, findTypeErrors: (path = folder) => checks.findTypeErrors(path) });
  } finally {
    await checks.close();
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Whether there is anything that a check of types could look at. */
export function hasTypeScript(folder: string): boolean {
  return existsSync(join(folder, "tsconfig.json"));
}

export function describeErrors(errors: readonly CodeError[]): string {
  const [first] = errors;
  if (!first) return "";
  const more = errors.length > 1 ? ` (and ${errors.length - 1} more)` : "";
  return `${first.filePath}:${first.line}: ${first.message}${more}`;
}
