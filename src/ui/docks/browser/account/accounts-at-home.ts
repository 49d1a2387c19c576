import { isPartitionOwnedByAccount, normalizeAccountEmail } from "#agent/browser/accounts/account-email.ts";
import { isolatedPrefix } from "#agent/browser/accounts/partition-names.ts";
import type { AgentTab } from "#agent/browser/core/contract.ts";

/**
 * The tabs as their owner sees them. Where he asks for another account, it opens in a tab of its own, and the one that was there
 * isn't wrong for that. Only the agent, which might go on in it, has to know which one he meant.
 */
export function withAccountsAtHome(tabs: readonly AgentTab[]): readonly AgentTab[] {
  return tabs.map((tab) => isAtHome(tab, tabs)
    ? { ...tab, expectedAccount: tab.signedInAccount, accountMatchStatus: "matched", mismatchReason: "" }
    : tab);
}

function isAtHome(tab: AgentTab, tabs: readonly AgentTab[]): boolean {
  const { partition, signedInAccount, expectedAccount, accountMatchStatus, matchedWrongCompany } = tab;
  const account = normalizeAccountEmail(signedInAccount);
  if (accountMatchStatus !== "mismatch" || matchedWrongCompany || !account || !isPartitionOwnedByAccount(account, partition)) return false;
  return partition.startsWith(isolatedPrefix) || tabs.some((other) => other.signedInAccount === expectedAccount);
}
