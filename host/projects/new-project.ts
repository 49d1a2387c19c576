import { mkdirSync, realpathSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import type { NewProject, StoredProject } from "#common/operations/project-file-operations.ts";
import { planFilesIn, writeProjectFile } from "./project-files.ts";

/** Makes the project's folder with its plan files and answers its record. `knownPaths` are those of the other projects. */
export function makeProject(projectsFolder: string, input: NewProject, knownPaths: readonly string[]): StoredProject {
  const now = new Date();
  const name = input.name?.trim() || "New Project";
  const plans = {
    "MASTER_PLAN.md": input.masterPlanContent || `# ${name} — MASTER PLAN\n\n${input.description ?? ""}`,
    "ARCHITECTURE.md": input.architecturePlanContent || `# ${name} — ARCHITECTURAL PLAN\n`,
    "TRUTH_PLAN.md": input.truthPlanContent || `# ${name} — TRUTH PLAN\n`,
    "NOTES.md": input.notesPlanContent || `# ${name} — NOTES.md\n`,
    "RESEARCH.md": input.researchPlanContent || `# ${name} — RESEARCH.md\n`,
    "STATE.md": `# ${name} — STATE.md\n- Created: ${now.toISOString()}`,
  };
  const path = makeNewFolder(projectsFolder, slugOf(name), knownPaths);
  try {
    for (const [file, text] of Object.entries(plans)) writeProjectFile(path, file, text);
  } catch (error) {
    rmSync(path, { recursive: true, force: true });
    throw error;
  }
  return {
    id: `proj_${basename(path)}_${now.getTime().toString(36).slice(-4)}`,
    name,
    path,
    targetUrl: input.targetUrl || "http://localhost:3000",
    status: input.status || "in_progress",
    masterPlanFile: "MASTER_PLAN.md",
    architecturePlanFile: "ARCHITECTURE.md",
    truthPlanFile: "TRUTH_PLAN.md",
    notesPlanFile: "NOTES.md",
    researchPlanFile: "RESEARCH.md",
    masterPlanExcerpt: plans["MASTER_PLAN.md"],
    architecturePlanExcerpt: plans["ARCHITECTURE.md"],
    truthPlanExcerpt: plans["TRUTH_PLAN.md"],
    notesPlanExcerpt: plans["NOTES.md"],
    researchPlanExcerpt: plans["RESEARCH.md"],
    stateMarkdown: plans["STATE.md"],
    checklist: [
      { id: "step_1", step: "Phase 1: Architecture & Core Setup", verification: "MASTER_PLAN.md & ARCHITECTURE.md verified", status: "in_progress" },
      { id: "step_2", step: "Phase 2: Feature Implementation & QA", verification: "Passes TRUTH_PLAN.md checks", status: "pending" },
    ],
    files: planFilesIn(path),
    sessionIds: [],
    createdAt: now.getTime(),
    updatedAt: now.getTime(),
  };
}

/** A folder that is there, or that a project has lost, belongs to something else: the name gets a number. */
function makeNewFolder(parent: string, name: string, knownPaths: readonly string[]): string {
  mkdirSync(parent, { recursive: true });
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

function slugOf(name: string): string {
  return name.toLowerCase().replace(/[^a-z0-9]+/g, "-").slice(0, 60).replace(/^-|-$/g, "") || "project";
}
