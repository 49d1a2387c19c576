import { dirname } from "node:path";
import type { StoredProject } from "#common/operations/project-file-operations.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";

/**
 * A project without a company is one of its own, by its name, and has the accounts, keys and plans of that. But many
 * folders are called "website": those of two companies must not share them.
 */
export function withOwnCompany(project: StoredProject, others: readonly StoredProject[]): StoredProject {
  const taken = new Set(others.map(companyOf));
  if (!taken.has(companyOf(project))) return project;
  const parents = dirname(project.path).split(/[\\/]/).filter(Boolean);
  const names = parents.map((_, index) => `${project.name} (${parents.slice(-index - 1).join("/")})`);
  const companyName = names.find((name) => !taken.has(companyOf({ ...project, companyName: name })));
  return companyName ? { ...project, companyName } : project;
}

function companyOf(project: StoredProject): string {
  return companyIdentityOf(project as Parameters<typeof companyIdentityOf>[0]).companyEntityId;
}
