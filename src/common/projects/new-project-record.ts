import type { NewProject, StoredProject } from "../operations/project-file-operations.ts";
import { slugOf } from "../text/slug-of.ts";

/** Stands in a record whose owner has named no address. */
export const defaultTargetUrl = "http://localhost:3000";

/** Nobody but the owner and his agent has written anything there. */
export const ownPrograms = { sources: [], brought: [] };

/** Every project begins with it; nobody has asked for it. */
export const usualFirstStep = "Phase 1: Architecture & Core Setup";
const usualSecondStep = "Phase 2: Feature Implementation & QA";

/** A step that came with the project, and that nobody has planned. */
export function isUsualStep(step: string): boolean {
  return step === usualFirstStep || step === usualSecondStep || step.startsWith("Workspace initialized for ");
}

/** The names of a project's plan files. */
export const planFileNames = [
  "MASTER_PLAN.md", "ARCHITECTURE.md", "TRUTH_PLAN.md", "NOTES.md", "RESEARCH.md", "STATE.md",
] as const;

export function newProjectName({ name }: NewProject): string {
  return name?.trim() || "New Project";
}

export function projectSlug(name: string): string {
  return slugOf(name, "-");
}

export function newProjectId(slug: string, now: number): string {
  return `proj_${slug}_${now.toString(36).slice(-4)}`;
}

/** A project as the owner creates it: its record, and the text that each plan file starts with. */
export function newProjectRecord(
  input: NewProject,
  { slug, path, now }: { slug: string; path: string; now: number },
): { project: StoredProject; plans: Record<(typeof planFileNames)[number], string> } {
  const name = newProjectName(input);
  const plans = {
    "MASTER_PLAN.md": input.masterPlanContent || `# ${name} — MASTER PLAN\n\n${input.description ?? ""}`,
    "ARCHITECTURE.md": input.architecturePlanContent || `# ${name} — ARCHITECTURAL PLAN\n`,
    "TRUTH_PLAN.md": input.truthPlanContent || `# ${name} — TRUTH PLAN\n`,
    "NOTES.md": input.notesPlanContent || `# ${name} — NOTES.md\n`,
    "RESEARCH.md": input.researchPlanContent || `# ${name} — RESEARCH.md\n`,
    "STATE.md": `# ${name} — STATE.md\n- Created: ${new Date(now).toISOString()}`,
  };
  const project = {
    id: newProjectId(slug, now),
    name,
    isNamedByOthers: input.isNamedByOthers,
    path,
    targetUrl: input.targetUrl || defaultTargetUrl,
    status: input.status || "in_progress",
    masterPlanExcerpt: plans["MASTER_PLAN.md"],
    architecturePlanExcerpt: plans["ARCHITECTURE.md"],
    truthPlanExcerpt: plans["TRUTH_PLAN.md"],
    notesPlanExcerpt: plans["NOTES.md"],
    researchPlanExcerpt: plans["RESEARCH.md"],
    stateMarkdown: plans["STATE.md"],
    checklist: [
      {
        id: "step_1",
        step: usualFirstStep,
        verification: "MASTER_PLAN.md & ARCHITECTURE.md verified",
        status: "in_progress",
      },
      {
        id: "step_2",
        step: usualSecondStep,
        verification: "Passes TRUTH_PLAN.md checks",
        status: "pending",
      },
    ],
    programs: ownPrograms,
    createdAt: now,
    updatedAt: now,
  };
  return { project, plans };
}
