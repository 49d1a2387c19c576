import { isLocalOrInternalUrl } from "../accounts/account-addresses.ts";
import { localPartition } from "../accounts/partition-names.ts";
import type { AgentTab, WorkspacePartition } from "../core/contract.ts";

export const withoutAccount = {
  signedInAccount: "", expectedAccount: "", isExpectedHere: false, profileLabel: "", accountMatchStatus: "unknown", matchedWrongCompany: "", mismatchReason: "",
  accepted: undefined,
} as const;

/** The tab in the partition that its address belongs in. A company's and an account's own hold every web page. */
export function placeTab(tab: AgentTab, company: WorkspacePartition): AgentTab {
  const isLocal = isLocalOrInternalUrl(tab.url);
  if (isLocal === (tab.partition === localPartition) && tab.partition) {
    return { ...tab, companyEntityId: tab.companyEntityId || company.companyEntityId, companyName: tab.companyName || company.companyName };
  }
  return moveTab(tab, isLocal ? { ...company, partition: localPartition } : company);
}

/** In other cookies nobody is signed in yet; the tab's page stays behind, and another one opens. */
export function moveTab(tab: AgentTab, place: WorkspacePartition): AgentTab {
  return tab.partition === place.partition ? { ...tab, ...place } : { ...tab, ...withoutAccount, ...place, adopt: undefined };
}
