import type { PlanSummary } from "#common/plans/plan-record.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { normalizeProjectPath } from "#projects/hub/project-names.ts";
import { companyOfProject } from "../store/plan-company.ts";

/** The project that the plan is about; undefined for one that belongs to none. */
export function findPlanProjectFolder(
  planMarkdown: string, companyEntityId: string, plan: Pick<PlanSummary, "projectPath"> | undefined,
): string | undefined {
  // One company's files must not come before another's reviewers, nor its review into the other's folder.
  const registeredProjects = projectHub.getState().projects.filter((project) => companyOfProject(project) === companyEntityId);
  // The owner asks about what he sees. A task may be at work for another project, and only that one be of this company.
  const [active] = [projectOnScreen(), projectHub.getActiveProject()].flatMap((current) => registeredProjects.find(({ id }) => id === current?.id) ?? []);
  const fallbackCwd = plan?.projectPath ?? active?.path ?? "";
  return pickProjectCwdFromPlanLinks({ planMarkdown, registeredProjects, fallbackCwd }).cwd || undefined;
}

interface PlanCwdChoice {
  cwd: string;
  /** Missing where no project is meant. */
  matchedRegisteredProjectName?: string;
  switchedFromFallback: boolean;
}

/** A drive's path follows three slashes, any other path four. */
const fileLink = /file:\/\/\/((?:[a-z]:\/|\/[^\s)#`"])[^\s)#`"]*)/gi;

/** The folder of the project that most links of the plan lead into. */
export function pickProjectCwdFromPlanLinks({ planMarkdown, registeredProjects, fallbackCwd }: {
  planMarkdown: string;
  registeredProjects: readonly { path: string; name: string }[];
  fallbackCwd: string;
}): PlanCwdChoice {
  const links = [...planMarkdown.matchAll(fileLink)].flatMap(([, path = ""]) => decoded(path) ?? []);
  const [best] = registeredProjects
    .map((project) => ({ project, path: normalizeProjectPath(project.path) }))
    .filter(({ path }) => path.length >= 3)
    .map((entry) => ({ ...entry, hits: links.filter((link) => link === entry.path || link.startsWith(`${entry.path}/`)).length }))
    .filter(({ hits }) => hits > 0)
    .toSorted((one, other) => other.hits - one.hits || other.path.length - one.path.length);
  if (!best) return { cwd: fallbackCwd, switchedFromFallback: false };
  const fallback = normalizeProjectPath(fallbackCwd);
  return {
    cwd: best.project.path,
    matchedRegisteredProjectName: best.project.name,
    switchedFromFallback: fallback !== "" && fallback !== best.path,
  };
}

/** Null for a broken link, and for the notes that a coding program keeps for itself. */
function decoded(link: string): string | null {
  try {
    const path = decodeURIComponent(link).replaceAll("\\", "/").toLowerCase();
    return path && !path.includes("/.gemini/zerudoravoz/brain/") ? path : null;
  } catch {
    return null;
  }
}
