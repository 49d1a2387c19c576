import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { companyIdentityOf, resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { mayUseEntry } from "#common/vault/entry-choice.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import type { ProjectIdentityLock } from "../core/contract.ts";

interface RecordOwner {
  recordCompanyName?: string;
  recordCompanyEntityId?: string;
}

/** Whether a stored record may be used for a company. What names no company belongs to all. */
export function isRecordInCompanyScope({ recordCompanyName, recordCompanyEntityId }: RecordOwner, companyEntityId: string): boolean {
  if (!recordCompanyName?.trim() && !recordCompanyEntityId?.trim()) return true;
  const owner = resolveCompanyWorkspaceIdentity({ companyEntityId: recordCompanyEntityId, companyName: recordCompanyName });
  return owner.companyEntityId === resolveCompanyWorkspaceIdentity({ companyEntityId }).companyEntityId;
}

/** The credentials filed under the company, and those of no company that speak of it or its project. */
export function findMatchingVaultAccounts(
  entries: readonly VaultEntry[],
  { companyEntityId, companyName, projectName }: Pick<ProjectIdentityLock, "companyEntityId" | "companyName" | "projectName">,
): VaultEntry[] {
  const project = projectName.toLowerCase();
  const words = [companyName.toLowerCase(), project, project.replace(/[-_]+/g, " ")].filter(Boolean);
  return entries.filter((entry) => {
    if (!mayUseEntry(entry, companyEntityId)) return false;
    const text = `${entry.siteName} ${entry.notes}`.toLowerCase();
    return ownerOf(entry) !== "" || words.some((word) => text.includes(word));
  });
}

export function findOtherCompanyNames(
  entries: readonly VaultEntry[],
  projects: readonly ProjectRecord[],
  companyEntityId: string,
): string[] {
  const owners = entries.map(ownerOf).filter((owner) => !isRecordInCompanyScope({ recordCompanyName: owner }, companyEntityId));
  const others = projects.filter((project) => companyIdentityOf(project).companyEntityId !== companyEntityId);
  const names = [...owners, ...others.map((project) => project.worksFor?.companyName || companyNameOf(project))];
  // "acme" in the vault is the project's "Acme".
  return [...new Map(names.map((companyName) => [resolveCompanyWorkspaceIdentity({ companyName }).companyEntityId, companyName])).values()];
}

/** "" for what every company may use. */
export function ownerOf({ companyName, projectName }: VaultEntry): string {
  return (companyName || projectName || "").trim();
}
