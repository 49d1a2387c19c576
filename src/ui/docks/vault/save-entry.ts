import { companyCalled } from "#agent/browser/accounts/company-called.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { VaultEntry, VaultEntryType } from "#common/operations/vault-operations.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { companyOf, isSameCredential } from "#common/vault/entry-choice.ts";
import { siteMeant } from "#common/vault/site-meant.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";

/** What stands in the form. */
export interface VaultForm {
  siteName: string;
  url: string;
  username: string;
  /** Empty keeps the one that is stored. */
  password: string;
  notes: string;
  company: string;
  /** Other companies that use it too. */
  sharedWith: readonly string[];
  entryType: VaultEntryType;
}

/** Who may use it; "" for every company. */
export function companyOfEntry(entry: VaultEntry | null): string {
  return entry?.companyName || entry?.projectName || "";
}

/** The stored entry whose secret a new one would take the place of. */
export function findReplaced({ company, siteName, url, username, entryType }: VaultForm): VaultEntry | undefined {
  const owner = companyOf({ companyName: company.trim() || companyIdentityOf(projectOnScreen()).companyDisplayName });
  return dockedBrowserAgent.vaultEntries.find((entry) =>
    entry.hasPassword && companyOf(entry) === owner && isSameCredential(entry, { siteName, url: siteMeant(url), username: username.trim(), entryType }));
}

/** A new entry belongs to the company on screen, unless another one is typed. Emptied, a stored one is for all. Rejects when the vault fails. */
export async function saveEntry(form: VaultForm, stored: VaultEntry | null): Promise<void> {
  const isGone = stored?.hasPassword && !dockedBrowserAgent.vaultEntries.some(({ id }) => id === stored.id);
  if (isGone && !form.password) throw new Error("Another window has deleted it. With its secret you can add it anew.");
  const project = projectOnScreen();
  const siteName = form.siteName.trim();
  const url = siteMeant(form.url) || form.url.trim();
  const { companyDisplayName } = companyIdentityOf(project);
  const companyName = companyCalled(form.company, dockedBrowserAgent.getActiveProjectIdentityLock()) || (stored ? "" : companyDisplayName);
  // The project belongs to the company that it was saved for, and would tie it to that.
  const isMoved = companyName !== companyOfEntry(stored);
  const isOfProject = companyOf({ companyName }) === companyOf({ companyName: companyDisplayName });
  await dockedBrowserAgent.saveVaultEntry({
    ...(stored ? { id: stored.id, ...(isMoved && { projectName: "" }) } : { projectName: (isOfProject && project?.name) || "" }),
    companyName,
    sharedWith: isMoved ? [] : [...form.sharedWith],
    siteName,
    entryType: form.entryType,
    url,
    username: form.username.trim(),
    password: form.password,
    notes: form.notes.trim(),
  });
  dockedBrowserAgent.logActivity(
    "save_vault",
    `Saved ${form.entryType.toUpperCase()} "${siteName}"${companyName && ` [Company: ${companyName}]`} to Encrypted Vault`,
    { url },
  );
}
