import { appendFileSync, mkdirSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import type { NewProject, StoredProject } from "#common/operations/project-file-operations.ts";
import { newProjectId, newProjectName, newProjectRecord, projectSlug } from "#common/projects/new-project-record.ts";
import { runGit } from "../coder/run-git.ts";
import { planFilesIn, readProjectFile, writeProjectFile } from "./project-files.ts";
import { makeNewFolder } from "./project-folder.ts";

const longestExcerpt = 24_000;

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

/** The record of a folder that was there before, which stays as it is. */
export function projectInFolder(path: string): StoredProject {
  const name = basename(path);
  const now = Date.now();
  const textOf = (file: string) => (readProjectFile(path, file) ?? "").slice(0, longestExcerpt);
  return {
    // It may have been fetched from anywhere.
    id: newProjectId(projectSlug(name), now), name, isNamedByOthers: true, path, status: "in_progress",
    masterPlanExcerpt: textOf("MASTER_PLAN.md"),
    architecturePlanExcerpt: textOf("ARCHITECTURE.md"),
    truthPlanExcerpt: textOf("TRUTH_PLAN.md") || textOf("PROJECT_TRUTH.md"),
    notesPlanExcerpt: textOf("NOTES.md"),
    researchPlanExcerpt: textOf("RESEARCH.md"),
    stateMarkdown: textOf("STATE.md"),
    files: planFilesIn(path),
    createdAt: now,
    updatedAt: now,
  };
}

/** Checkpoints are kept in it. Files with keys stay out, or the studio would write none into them. */
export async function beginRepository(folder: string): Promise<void> {
  await runGit(folder, ["init", "--quiet"]);
  const info = join(folder, ".git/info");
  mkdirSync(info, { recursive: true });
  appendFileSync(join(info, "exclude"), "\n.env\n.env.*\n!.env.example\n");
}
