import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { normalizeAccountEmail } from "./account-email.ts";
import { isProjectOpen } from "./active-workspace.ts";
import { loadAccountPartitionState } from "./map/account-map.ts";

/**
 * Whether the owner has been seen to use an account, for the company at work. Other addresses in his prompts are people he writes to, such as
 * himself in another company.
 */
export function isOwnersAccount(agent: DockedBrowserAgent, email: string): boolean {
  const company = isProjectOpen(agent) ? agent.getWorkspacePartitionForActiveCompany().companyEntityId : "";
  const isTheirs = (account: { companyEntityId?: string | undefined }) => !company || !account.companyEntityId || account.companyEntityId === company;
  const { emailToPartition } = loadAccountPartitionState();
  const known = Object.hasOwn(emailToPartition, email) ? emailToPartition[email] : undefined;
  return (known !== undefined && isTheirs(known))
    || (company ? agent.getCompanyScopedVaultEntries() : agent.vaultEntries).some(({ username }) => normalizeAccountEmail(username) === email)
    || agent.tabs.some((tab) => normalizeAccountEmail(tab.signedInAccount) === email && isTheirs(tab));
}

/** Which account the owner wants to work with, and which he doesn't: as his message was read, and as a prompt of his says. */
export function ownersWishes(agent: DockedBrowserAgent, userPrompt: string) {
  const { account = "", avoidedAccounts = [] } = getTaskAtWork() ?? {};
  return { userPrompt, explicitExpectedAccount: account, avoidedAccounts, isAccount: (email: string) => isOwnersAccount(agent, email) };
}

/** What the vault tells of the account that is meant on a page. */
export function savedLoginsFor(agent: DockedBrowserAgent, currentUrl: string) {
  return {
    vaultEntries: agent.getCompanyScopedVaultEntries(),
    preferredLogin: agent.findMatchingVaultAccountMetadataForUrl(currentUrl)?.username,
    currentUrl,
  };
}

/** The account that was used last in real Chrome, unless that was for another company; "" for none. */
export function findLastChromeAccount({ lastChromeAccountEmail, lastChromeCompanyId, getWorkspacePartitionForActiveCompany }: DockedBrowserAgent): string {
  return ["", getWorkspacePartitionForActiveCompany().companyEntityId].includes(lastChromeCompanyId) ? lastChromeAccountEmail : "";
}
