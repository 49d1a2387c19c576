import { isLocalOrInternalUrl } from "../accounts/account-addresses.ts";
import { localPartition } from "../accounts/partition-names.ts";
import type { AgentTab, WorkspacePartition } from "../core/contract.ts";

/** The tab in the partition that its address belongs in. A company's and an account's own hold every web page. */
export function placeTab(tab: AgentTab, company: WorkspacePartition): AgentTab {
  const isLocal = isLocalOrInternalUrl(tab.url);
  if (isLocal === (tab.partition === localPartition) && tab.partition) {
    return { ...tab, companyEntityId: tab.companyEntityId || company.companyEntityId, companyName: tab.companyName || company.companyName };
  }
  // Its page stays behind, and another one opens.
  return { ...tab, ...company, ...(isLocal && { partition: localPartition }), adopt: undefined };
}
