import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { VaultEntryType } from "#common/operations/vault-operations.ts";

/** What stands in the form. */
export interface VaultForm {
  siteName: string;
  url: string;
  username: string;
  /** Empty keeps the one that is stored. */
  password: string;
  notes: string;
  company: string;
  entryType: VaultEntryType;
}

/** A new entry belongs to the company at work, unless another one is typed. Rejects when the vault fails. */
export async function saveEntry(form: VaultForm, id?: string): Promise<void> {
  const lock = dockedBrowserAgent.getActiveProjectIdentityLock();
  const siteName = form.siteName.trim();
  const url = form.url.trim();
  const typedCompany = form.company.trim();
  const companyName = typedCompany || lock.companyName || lock.projectName;
  await dockedBrowserAgent.saveVaultEntry({
    ...(id ? { id, ...(typedCompany && { companyName }) } : { companyName, projectName: lock.projectName }),
    siteName,
    entryType: form.entryType,
    url,
    username: form.username.trim(),
    password: form.password,
    notes: form.notes.trim(),
  });
  dockedBrowserAgent.logActivity(
    "save_vault",
    `Saved ${form.entryType.toUpperCase()} "${siteName}" [Company: ${companyName}] to Encrypted Vault`,
    { url },
  );
}
