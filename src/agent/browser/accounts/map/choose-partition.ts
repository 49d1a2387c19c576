/*
 * Picks the partition in which a page will show a wanted account. Sign-ins seen in the open tabs
 * are noted first, so that the choice rests on them. Then an isolated partition named by the vault
 * comes before the wish for an isolated one, that before the place where the account is known to
 * be, and a new place comes last: the shared partition if free, otherwise the account's own. New
 * places are saved in the account map; a known one is returned as it stands.
 */
import type { AgentTab } from "../../core/contract.ts";
import { accountProfileLabel, isolatedPartitionForAccount, normalizeAccountEmail } from "../account-email.ts";
import { isLocalOrInternalUrl } from "../account-addresses.ts";
import { loadAccountPartitionState, saveAccountPartitionState, type AccountPartitionEntry } from "./account-map.ts";
import { rememberAccountPartition } from "./observed-accounts.ts";
import { companyPrefix, isolatedPrefix, isSharedPartition } from "../partition-names.ts";
import { enterAccount, findOtherAccounts, primaryEmailOf } from "./place-accounts.ts";

export interface AccountPartitionChoice {
  partition: string;
  email: string;
  profileLabel: string;
  isIsolatedAccountPartition: boolean;
}

interface AccountRequest {
  email: string;
  companyEntityId?: string;
  defaultCompanyPartition?: string;
  activeTabs?: readonly AgentTab[];
  forceIsolatedAcctPartition?: boolean;
  preferIsolatedAcctPartition?: boolean;
  /** Where the vault says that the account is signed in. */
  explicitVaultPartition?: string;
}

/** Where an account is signed in already, as far as a company may go there: another one's pages are no place for its own. */
export function findKnownPlace(
  email: string, { companyEntityId, partition }: { companyEntityId: string; partition: string },
): Pick<AccountPartitionEntry, "partition" | "profileLabel"> | undefined {
  const state = loadAccountPartitionState();
  const known = Object.hasOwn(state.emailToPartition, email) ? state.emailToPartition[email] : undefined;
  // An isolated partition goes with the account to any company. A shared one counts only for the
  // company asking: with Ana noted at Oak, Acme gets undefined here, unless she is Acme's own
  // account as well.
  if (!known || !isSharedPartition(known.partition) || known.partition === partition) return known;
  // It works for both.
  return primaryEmailOf(state, companyEntityId) === email ? { partition, profileLabel: accountProfileLabel(email, partition) } : undefined;
}

/** The partition to open a page in so that it shows the wanted account, and none other loses its sign-in. */
export function resolvePartitionForAccount(request: AccountRequest): AccountPartitionChoice {
  const { activeTabs = [] } = request;
  const email = normalizeAccountEmail(request.email);
  const companyEntityId = request.companyEntityId?.trim() ?? "";
  // Without a company, the studio's own partition serves as the shared one.
  const shared = request.defaultCompanyPartition?.trim() || companyPrefix + (companyEntityId || "vyra_bot_studio");
  if (!email) return { partition: shared, email: "", profileLabel: "", isIsolatedAccountPartition: false };

  // Must come before the map is read below. Accounts that can't be noted, such as a second one on
  // the shared partition, are skipped without a word.
  for (const { url, partition, signedInAccount = "" } of activeTabs) {
    rememberAccountPartition({ email: signedInAccount, partition: partition.trim() || shared, companyEntityId, currentUrl: url });
  }
  const vaultPartition = request.explicitVaultPartition?.trim() ?? "";
  if (vaultPartition.startsWith(isolatedPrefix)) return enter(vaultPartition);
  const isolated = isolatedPartitionForAccount(email);
  if (request.forceIsolatedAcctPartition || request.preferIsolatedAcctPartition) return enter(isolated);

  const state = loadAccountPartitionState();
  const known = findKnownPlace(email, { companyEntityId, partition: shared });
  const primary = primaryEmailOf(state, companyEntityId);
  // Taken if another account is noted there, if the company has another one as its own, or if an
  // open tab shows or expects another.
  const isSharedTaken = findOtherAccounts(state, shared, email).length > 0
    || (primary !== "" && primary !== email)
    || activeTabs.some(showsOther);
  // Only a shared place can go stale; then the account moves to its own partition.
  const isStale = known && isSharedPartition(known.partition) && isSharedTaken;
  if (known && !isStale) return choice(known.partition, known.profileLabel);
  return enter(isSharedTaken ? isolated : shared);

  // Expected accounts count too, since that tab will soon need the partition for its own sign-in.
  function showsOther({ url, partition, signedInAccount, expectedAccount }: AgentTab): boolean {
    if (isLocalOrInternalUrl(url) || (partition.trim() || shared) !== shared) return false;
    return [signedInAccount, expectedAccount].map(normalizeAccountEmail).some((other) => other !== "" && other !== email);
  }

  function enter(partition: string): AccountPartitionChoice {
    // Reads the map anew: the early returns come here before `state` is set.
    saveAccountPartitionState(enterAccount(loadAccountPartitionState(), { email, partition, companyEntityId: companyEntityId || undefined }));
    return choice(partition);
  }

  function choice(partition: string, profileLabel = accountProfileLabel(email, partition)): AccountPartitionChoice {
    return { partition, email, profileLabel, isIsolatedAccountPartition: partition.startsWith(isolatedPrefix) };
  }
}
