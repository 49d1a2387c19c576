/*
 * Matches what is known of a company and project to a stored record, works out what that knowledge
 * changes in it, or builds a first record when there is none to change. All of it is pure: the
 * functions take records and return records or partial ones, and storing them is left to the
 * caller. Blank names and paths count as missing throughout, so they neither find a project nor
 * overwrite what one holds.
 */
import { newProjectId, ownPrograms, projectSlug } from "#common/projects/new-project-record.ts";
import { isSameName, normalizeProjectPath } from "./project-names.ts";
import { normalizeProjectRecord, type ProjectRecord } from "./project-records.ts";
import type { CompanyStackConfig } from "./routing/company-stack.ts";

/** What is known of the company and project that the owner turns to. */
export interface ProjectIdentity {
  companyName?: string;
  projectName?: string;
  projectPath?: string;
  /**
   * Merged service by service into the project's stack, so a partial one keeps the rest.
   */
  companyStack?: CompanyStackConfig;
  primaryAccountEmail?: string;
  /**
   * An empty list counts as unknown and leaves the project's own list in place.
   */
  expectedAccountNames?: string[];
  targetUrl?: string;
}

/**
 * An email, a stack or a URL alone doesn't count, as no project is looked up by them.
 */
export function isNameless({ companyName, projectName, projectPath }: ProjectIdentity): boolean {
  return !companyName?.trim() && !projectName?.trim() && !projectPath?.trim();
}

/** By its folder, else by its name, else by its company. */
export function findIdentifiedProject(
  projects: readonly ProjectRecord[],
  { companyName, projectName, projectPath }: ProjectIdentity,
): ProjectRecord | undefined {
  const path = normalizeProjectPath(projectPath);
  // Companies have several projects, and projects of two companies may share a name.
  const isAnother = (project: ProjectRecord, name: string | undefined, ownName: string | undefined) =>
    Boolean(path && project.path && name?.trim() && ownName) && !isSameName(name, ownName);
  // Each pass goes through the whole list before the next begins, so a folder match far down beats
  // a name match at the top. A missing path is "" and skips the first pass. A name match is turned
  // down only if both sides have a folder and the other name, and those names differ: "Website" of
  // Acme isn't taken for "Website" of Birch once both have folders.
  return projects.find((project) => path && normalizeProjectPath(project.path) === path)
    ?? projects.find((project) => isSameName(projectName, project.name) && !isAnother(project, companyName, project.companyName))
    ?? projects.find((project) =>
      (isSameName(companyName, project.companyName) || isSameName(companyName, project.name))
        && !isAnother(project, projectName, project.name));
}

/** What the identity tells anew of a project. */
export function identityChanges(project: ProjectRecord, identity: ProjectIdentity): Partial<ProjectRecord> {
  // An email of "" does replace the stored one, since only a missing one falls back.
  const { companyStack, primaryAccountEmail, expectedAccountNames = [] } = identity;
  return {
    name: identity.projectName?.trim() || project.name,
    companyName: identity.companyName?.trim() || project.companyName || project.name,
    companyStack: companyStack ? { ...project.companyStack, ...companyStack } : project.companyStack,
    primaryAccountEmail: primaryAccountEmail ?? project.primaryAccountEmail,
    expectedAccountNames: expectedAccountNames.length > 0 ? expectedAccountNames : project.expectedAccountNames,
    path: identity.projectPath?.trim() || project.path,
    // He has said yes to those of the folder that it had.
    programs: normalizeProjectPath(identity.projectPath?.trim() || project.path) === normalizeProjectPath(project.path) ? project.programs : undefined,
    targetUrl: identity.targetUrl || project.targetUrl,
  };
}

/**
 * With only the company "Acme" known, both name and company become "Acme". A given folder gets no
 * agreed programs, since it may have held some before; the default one starts with ownPrograms.
 */
export function newCompanyProject(identity: ProjectIdentity, now: number): ProjectRecord {
  const name = identity.projectName?.trim() || identity.companyName?.trim() || "New Company Workspace";
  const company = identity.companyName?.trim() || name;
  // Shared by the id and the default folder.
  const slug = projectSlug(name);
  const email = identity.primaryAccountEmail ?? "";
  return normalizeProjectRecord({
    id: newProjectId(slug, now),
    name,
    companyName: company,
    companyStack: { ...identity.companyStack },
    primaryAccountEmail: email,
    expectedAccountNames: identity.expectedAccountNames,
    path: identity.projectPath?.trim() || `C:\\Projects\\${slug}`,
    targetUrl: identity.targetUrl,
    programs: identity.projectPath?.trim() ? undefined : ownPrograms,
    masterPlanExcerpt: `# ${name} (${company}) — MASTER PLAN\n`,
    architecturePlanExcerpt: `# ${name} — ARCHITECTURAL PLAN\n`,
    truthPlanExcerpt: `# ${name} — TRUTH PLAN\n`,
    stateMarkdown: [
      `# ${name} — STATE.md`,
      "",
      `- Company: ${company}`,
      `- Primary Account Email: ${email || "Not set"}`,
      `- Updated: ${new Date(now).toISOString()}`,
      "",
    ].join("\n"),
    checklist: [{
      id: "step_1",
      step: `Workspace initialized for ${company}`,
      verification: "Identity Lock & Dedicated Chat Session active",
      status: "in_progress",
    }],
    createdAt: now,
    updatedAt: now,
  });
}
