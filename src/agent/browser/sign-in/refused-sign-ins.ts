import { hasSameAccounts } from "#common/net/public-site.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { mayUseEntry } from "#common/vault/entry-choice.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

type Company = Pick<DockedBrowserAgent, "failedLoginAttemptsByDomain" | "getWorkspacePartitionForActiveCompany">;

export function noteRefusedSignIn({ failedLoginAttemptsByDomain: refusals, getWorkspacePartitionForActiveCompany }: Company, domain: string): void {
  const { companyEntityId } = getWorkspacePartitionForActiveCompany();
  refusals.set(domain, new Map(refusals.get(domain)).set(companyEntityId, Date.now()));
}

/** Whether the site has refused what the company at work had saved for it. A new password may have come from any window since. */
export function isSignInRefused(
  { failedLoginAttemptsByDomain, getWorkspacePartitionForActiveCompany, vaultEntries }: Company & Pick<DockedBrowserAgent, "vaultEntries">, url: string,
): boolean {
  const { companyEntityId } = getWorkspacePartitionForActiveCompany();
  const refusedAt = failedLoginAttemptsByDomain.get(extractRegistrableDomain(url))?.get(companyEntityId);
  if (refusedAt === undefined) return false;
  return !vaultEntries.some((entry) => entry.updatedAt >= refusedAt && hasSameAccounts(entry.url, url) && mayUseEntry(entry, companyEntityId));
}
