import { appendFileSync, mkdirSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import type { NewProject, StoredProject } from "#common/operations/project-file-operations.ts";
import { newProjectName, newProjectRecord } from "#common/projects/new-project-record.ts";
import { runGit } from "../coder/run-git.ts";
import { planFilesIn, writeProjectFile } from "./project-files.ts";
import { makeNewFolder } from "./project-folder.ts";

/** Makes the project's folder with its plan files and answers its record. `knownPaths` are those of the other projects. */
export function makeProject(dataFolder: string, input: NewProject, knownPaths: readonly string[]): StoredProject {
  const path = makeNewFolder(dataFolder, newProjectName(input), knownPaths);
  const { project, plans } = newProjectRecord(input, { slug: basename(path), path, now: Date.now() });
  try {
    for (const [file, text] of Object.entries(plans)) writeProjectFile(path, file, text);
  } catch (error) {
    rmSync(path, { recursive: true, force: true });
    throw error;
  }
  return { ...project, files: planFilesIn(path) };
}

/** Checkpoints are kept in it. Files with keys stay out, or the studio would write none into them. */
export async function beginRepository(folder: string): Promise<void> {
  await runGit(folder, ["init", "--quiet"]);
  const info = join(folder, ".git/info");
  mkdirSync(info, { recursive: true });
  appendFileSync(join(info, "exclude"), "\n.env\n.env.*\n!.env.example\n");
}
