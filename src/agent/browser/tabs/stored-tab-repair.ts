/*
 * Repairs one tab saved by an earlier run before it is opened again. The address is settled first,
 * because the later choices depend on it: a local address gets the local partition and loses its
 * account details, and another one leaves a partition of an older form for that of its company.
 * Account fields are then tidied on the result. The stored record is never changed; each step
 * makes a copy.
 */
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { searchHomeAddress } from "#common/net/web-search.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { isAccountSignalExcludedUrl, isLocalOrInternalUrl } from "../accounts/account-addresses.ts";
import { partitionOfIdentity } from "../accounts/company-partition.ts";
import { isSharedPartition, localPartition } from "../accounts/partition-names.ts";
import type { AgentTab, DockedBrowserAgent } from "../core/contract.ts";
import { withoutAccount } from "./place-tab.ts";

type FindDeadPage = DockedBrowserAgent["isUrlKnown404"];

const messengerAddress = "https://www.facebook.com/messages/";
const businessSuite = /^https?:\/\/business\.facebook\.com(?:[/:?#]|$)/i;
/**
 * The first group ends before "/view/", so an address such as ".../workers-and-pages/view/x" is
 * cut back to ".../workers-and-pages".
 */
const cloudflareDetails = /^(https:\/\/dash\.cloudflare\.com\/[0-9a-f]{20,40}\/workers-and-pages)\/view\//i;

const olderPartition = /^(?:$|persist:vyrabot-browser$|persist:workspace_)/;
/**
 * "acct_1ab" passes, while "my_acct_1ab" doesn't, since a word character stands before it.
 */
const accountSign = /@|(?<!\w)acct_[a-z0-9]/i;

const unchecked = { accountMatchStatus: "unknown", mismatchReason: "", matchedWrongCompany: "" } as const;

/** A tab of the last run as it can be opened again: at an address that still works, in the partition that is in use now. */
export function repairStoredTab(stored: AgentTab, isUrlKnown404: FindDeadPage): AgentTab {
  const { url, isDead } = repairAddress(stored, isUrlKnown404);
  const identity = resolveCompanyWorkspaceIdentity(stored);
  const companyEntityId = stored.companyEntityId || identity.companyEntityId;
  let tab: AgentTab = { ...stored, url, cleanTitle: isDead ? "Jobber" : stored.title, companyEntityId };

  if (isLocalOrInternalUrl(url)) {
    const { partition, expectedAccount, signedInAccount, accountMatchStatus } = tab;
    // A local tab that already fits keeps its other fields, such as an account status of
    // "unknown".
    const isClean = partition === localPartition && !expectedAccount && !signedInAccount && accountMatchStatus !== "mismatch";
    if (!isClean) tab = { ...tab, ...withoutAccount, partition: localPartition };
  } else if (olderPartition.test(tab.partition)) {
    tab = { ...tab, partition: partitionOfIdentity(identity) };
  }
  // Older versions kept names in both.
  if (tab.matchedWrongCompany?.includes("@")) tab = { ...tab, matchedWrongCompany: "" };
  // A plain name such as "My Shop" has neither sign and is dropped.
  if (!accountSign.test(tab.signedInAccount ?? "")) tab = { ...tab, signedInAccount: undefined };
  // This looks at the repaired partition, so it has to come after the branches above.
  if (!isAccountSignalExcludedUrl(url) || !isSharedPartition(tab.partition)) return tab;
  return { ...tab, ...unchecked, expectedAccount: undefined };
}

function repairAddress({ url: stored, companyEntityId }: AgentTab, isUrlKnown404: FindDeadPage): { url: string; isDead: boolean } {
  const address = stored.startsWith("chrome-error://") ? searchHomeAddress : stored;
  // The owner's own server may have the page by now.
  const known = isLocalDevUrl(address) ? { blocked: false as const } : isUrlKnown404(address, companyEntityId);
  const url = known.blocked ? known.fallbackUrl : address;
  // The rewriting comes after the fallback, so a fallback address is rewritten too.
  return { url: businessSuite.test(url) ? messengerAddress : (cloudflareDetails.exec(url)?.[1] ?? url), isDead: known.blocked };
}
