import { isEnvFile } from "#common/projects/env-files.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ProjectRecord } from "../project-records.ts";
import type { ProjectStore } from "../project-store.ts";

export interface SavedFile {
  ok: boolean;
  /** For the owner. */
  message: string;
}

/** What a plan file's name holds, in capitals, and where the record keeps its text. */
const excerpts = [
  ["MASTER_PLAN", "masterPlanExcerpt"], ["ARCHITECT", "architecturePlanExcerpt"], ["TRUTH", "truthPlanExcerpt"],
  ["NOTES.MD", "notesPlanExcerpt"], ["RESEARCH.MD", "researchPlanExcerpt"], ["STATE.MD", "stateMarkdown"],
] as const;
export const longestExcerpt = 24_000;
const mostNamedFiles = 10;

interface PlanChange {
  /** A program writes in the project at the moment: the record alone changes. */
  isHeldBack?: boolean;
  /** The program may write as well: lines are only added. */
  isAllowedBesideAgent?: boolean;
}

export type PlanFiles = ReturnType<typeof makePlanFiles>;

/** The files of a project's folder, whose last known texts the record keeps. Without a folder it keeps the only ones. */
export function makePlanFiles(store: ProjectStore, isAgentAtWork: (projectId: string) => boolean) {
  let last: Promise<unknown> = Promise.resolve();

  /** Two at a time would both change the same text, and one change would be lost. */
  function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const done = last.then(work);
    last = done.catch(() => {});
    return done;
  }

  /** A file that was not written changes nothing in the record. */
  async function save(projectId: string, file: string, content: string, { isHeldBack, isAllowedBesideAgent }: PlanChange = {}): Promise<SavedFile> {
    const project = store.find(projectId);
    if (!project) return { ok: false, message: "Project not found" };
    if (!isAllowedBesideAgent && isAgentAtWork(projectId) && (/TRUTH|STATE\.MD/i.test(file) || isEnvFile(file))) {
      return {
        ok: false,
        message: `Blocked by Single-Writer Turn Baton: CODING_AGENT currently owns the turn. Wait for turn handoff before writing ${file}.`,
      };
    }
    const write = getShellBridge()?.projectsWriteFile;
    const hasFolder = Boolean(write && project.path);
    // The record keeps the texts of plans alone.
    if (!hasFolder && Object.keys(excerptsOf(file, content)).length === 0) return { ok: false, message: `${file} was not saved: the project has no folder here.` };
    const written = hasFolder && !isHeldBack ? await write?.({ projectPath: project.path, relativePath: file, content }).catch(asFailure) : undefined;
    if (written?.ok === false) return { ok: false, message: `${file} was not saved: ${written.error}` };
    store.update(projectId, ({ files, workspaceState }) => {
      const { turnBaton } = workspaceState;
      const known = turnBaton.lastFilesUpdatedByDirector;
      const lastFilesUpdatedByDirector = isHeldBack ? known : [...new Set([file, ...known])].slice(0, mostNamedFiles);
      return {
        ...excerptsOf(file, hasFolder ? content.slice(0, longestExcerpt) : content),
        files: written?.files ?? files,
        workspaceState: { ...workspaceState, turnBaton: { ...turnBaton, lastFilesUpdatedByDirector } },
      };
    });
    await store.persist(projectId);
    return { ok: true, message: `Saved ${file} to ${project.path}` };
  }

  return {
    /** "" for a file that isn't there. */
    async readProjectFile(projectId: string, file: string): Promise<string> {
      const project = store.find(projectId);
      return project ? ((await readFile(project, file).catch(() => null)) ?? excerptOf(project, file)) : "";
    },

    /** For a plan that the host has written by itself: the record keeps its text too. */
    async noteSavedPlan(projectId: string, file: string, content: string): Promise<void> {
      store.update(projectId, () => excerptsOf(file, content.slice(0, longestExcerpt)));
      await store.persist(projectId);
    },

    savePlanOrFile: (projectId: string, file: string, content: string): Promise<SavedFile> => inTurn(() => save(projectId, file, content)),

    /** Changes a plan as it stands now, for the owner and his programs write in it too. Null leaves it; so does a file that can't be read. */
    changePlan: (projectId: string, file: string, change: (text: string) => string | null, more?: PlanChange): Promise<SavedFile> =>
      inTurn(async () => {
        const project = store.find(projectId);
        if (!project) return { ok: false, message: "Project not found" };
        try {
          const text = (await readFile(project, file)) ?? excerptOf(project, file);
          const changed = change(text.replaceAll("\r\n", "\n"));
          if (changed === null) return { ok: true, message: "" };
          return await save(projectId, file, text.includes("\r\n") ? changed.replaceAll("\n", "\r\n") : changed, more);
        } catch (error) {
          return { ok: false, message: `${file} could not be read, so it stays as it is: ${reasonOf(error)}` };
        }
      }),
  };
}

/** Null when there is no such file. Rejects when nobody can tell. */
async function readFile(project: ProjectRecord, file: string): Promise<string | null> {
  const read = getShellBridge()?.projectReadFile;
  if (!read || !project.path) return null;
  const text = await read(project.path, file);
  if (!text.startsWith("File not found:")) return text;
  return file.toUpperCase() === "TRUTH_PLAN.MD" ? readFile(project, "PROJECT_TRUTH.md") : null;
}

function excerptOf(project: ProjectRecord, file: string): string {
  const [, field] = excerpts.find(([name]) => file.toUpperCase().includes(name)) ?? [];
  return field ? project[field] : "";
}

function excerptsOf(file: string, content: string): Partial<ProjectRecord> {
  const name = file.toUpperCase();
  return {
    ...Object.fromEntries(excerpts.filter(([part]) => name.includes(part)).map(([, field]) => [field, content])),
    ...(name.includes("MASTER_PLAN") && { masterPlanFile: file, masterPlanReadAt: Date.now() }),
    ...(name.includes("ARCHITECT") && { architecturePlanFile: file }),
  };
}
