import type { CredentialRequest, VaultEntry } from "#common/operations/vault-operations.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { companyOf, findRequestedEntry, mayUseEntry } from "#common/vault/entry-choice.ts";
import { withoutSecret } from "#common/vault/stored-entry.ts";
import { getOwnersWords, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

interface Wanted extends Pick<CredentialRequest, "excludeEntryTypes" | "preferNonLogin"> {
  /** The entry's id, name or address. */
  query: string;
  /** The user name that it has to have, or "". */
  account?: string;
}

/** By entry and company, what the owner had written last when he said no: the next answer takes new words of his. */
const denials = new Map<string, string>();

const studioId = resolveCompanyWorkspaceIdentity({}).companyEntityId;

/** What was saved without a project belongs to the studio itself: the company at work may use it once the owner agrees. */
export function lendableEntries(agent: Pick<DockedBrowserAgent, "vaultEntries" | "getWorkspacePartitionForActiveCompany">): VaultEntry[] {
  const { companyEntityId } = agent.getWorkspacePartitionForActiveCompany();
  return agent.vaultEntries.filter((entry) => entry.hasPassword && companyOf(entry) === studioId && !mayUseEntry(entry, companyEntityId));
}

/** Asks the owner whether the company at work may use such an entry from now on. True when he says so. */
export async function lendEntry(agent: DockedBrowserAgent, { query, account = "", ...request }: Wanted, ask: (text: string) => Promise<boolean>): Promise<boolean> {
  const { companyName, companyEntityId } = agent.getActiveProjectIdentityLock();
  const isWanted = ({ username }: VaultEntry) => account === "" || username.trim().toLowerCase() === account.trim().toLowerCase();
  const lendable = lendableEntries(agent).filter(isWanted).map(withoutSecret);
  const entry = findRequestedEntry(lendable, { query, activeCompanyEntityId: studioId, ...request })?.entry;
  if (!entry) return false;

  const { id, siteName, username, sharedWith = [] } = entry;
  const name = `${id} ${companyEntityId}`;
  const ownersWords = getOwnersWords(getTurnSessionId());
  if (denials.get(name) === ownersWords) return false;
  const isLent = await ask(`Use "${siteName}"${username && ` (${username})`} for ${companyName}. You have saved it without a project.\n\n${companyName} may then always use it. You can change that in the vault.`);
  // He may have deleted it before he answered.
  if (!agent.vaultEntries.some((known) => known.id === id)) return false;
  if (isLent) await agent.saveVaultEntry({ id, sharedWith: [...sharedWith, companyName] });
  else denials.set(name, ownersWords);
  return isLent;
}
