import type { DockedBrowserAgent } from "../core/contract.ts";
import { normalizeAccountEmail } from "./account-email.ts";
import { loadAccountPartitionState } from "./map/account-map.ts";

/** Whether the owner has been seen to use an account. Other addresses in his prompts are people he writes to. */
export function isOwnersAccount({ tabs, vaultEntries }: DockedBrowserAgent, email: string): boolean {
  return Object.hasOwn(loadAccountPartitionState().emailToPartition, email)
    || vaultEntries.some(({ username }) => normalizeAccountEmail(username) === email)
    || tabs.some(({ signedInAccount }) => normalizeAccountEmail(signedInAccount) === email);
}

/** The account that was used last in real Chrome, unless that was for another company; "" for none. */
export function findLastChromeAccount({ lastChromeAccountEmail, lastChromeCompanyId, getWorkspacePartitionForActiveCompany }: DockedBrowserAgent): string {
  return ["", getWorkspacePartitionForActiveCompany().companyEntityId].includes(lastChromeCompanyId) ? lastChromeAccountEmail : "";
}
