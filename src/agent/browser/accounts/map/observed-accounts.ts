/*
 * Checks and records which account a page is seen to be signed in to. Every sighting goes through
 * `readPlace`, which turns away what proves nothing, and is then compared with the account map.
 * Remembering gives way to an account that already holds a shared partition; claiming can move the
 * others out. Both save the map only if they have something to change, while the contamination
 * check only reads what it is given.
 */
import { isPartitionOwnedByAccount, normalizeAccountEmail } from "../account-email.ts";
import { isAccountSignalExcludedUrl, isLocalOrInternalUrl } from "../account-addresses.ts";
import { loadAccountPartitionState, saveAccountPartitionState, type AccountPartitionEntry } from "./account-map.ts";
import { isolatedPrefix, isSharedPartition } from "../partition-names.ts";
import { assignAccountToPartition, enterAccount, findOtherAccounts, primaryEmailOf } from "./place-accounts.ts";

export interface PartitionContaminationCheck {
  contaminated: boolean;
  partition: string;
  observedEmail?: string;
  expectedEmail?: string;
  reason: string;
}

/** Whether a partition that belongs to one account shows another. */
export function checkPartitionContamination(
  seen: { partition?: string; observedEmail?: string; expectedEmail?: string },
): PartitionContaminationCheck {
  const partition = seen.partition?.trim() ?? "";
  const observedEmail = normalizeAccountEmail(seen.observedEmail);
  const expectedEmail = normalizeAccountEmail(seen.expectedEmail);
  // Shared partitions have no fixed account, and a page without a visible one proves nothing, so
  // neither gives a reason.
  const reason = partition.startsWith(isolatedPrefix) && observedEmail ? findReason() : "";
  return {
    contaminated: reason !== "",
    partition,
    ...(observedEmail && { observedEmail }),
    ...(expectedEmail && { expectedEmail }),
    reason,
  };

  function findReason(): string {
    // Comes before the look at the expected account: a foreign account is wrong here whoever was
    // expected.
    if (!isPartitionOwnedByAccount(observedEmail, partition)) {
      const instead = expectedEmail && ` instead of expected owner "${expectedEmail}"`;
      return `Cookie contamination detected: isolated partition "${partition}" is signed into foreign account "${observedEmail}"${instead}.`;
    }
    // The account does belong here, so all that can be wrong is that the caller wanted another.
    if (!expectedEmail || expectedEmail === observedEmail) return "";
    return `Isolated partition "${partition}" is signed into "${observedEmail}" instead of expected "${expectedEmail}".`;
  }
}

interface SeenAccount {
  partition: string;
  companyEntityId?: string;
  currentUrl?: string;
}

/** Notes the account that a page shows. Takes the partition from others, a company's shared one only when allowed to. */
export function claimPartitionForObservedAccount(
  seen: SeenAccount & { observedEmail: string; allowEvictCompanyOwner?: boolean },
): { updated: boolean; evictedEmails: string[] } {
  const unchanged = { updated: false, evictedEmails: [] };
  const place = readPlace(seen.observedEmail, seen);
  if (!place) return unchanged;
  const { email, partition, companyEntityId } = place;
  const state = loadAccountPartitionState();
  const isTaken = isTakenByOther(place);
  if (isTaken && isSharedPartition(partition) && !seen.allowEvictCompanyOwner) return unchanged;
  // On a company's shared partition, being noted isn't enough: the account must also be the
  // company's own. If it is noted there while the company has none, the claim goes on and makes it
  // the owner.
  const isOwner = !companyEntityId || !isSharedPartition(partition) || primaryEmailOf(state, companyEntityId) === email;
  // Without this, each look at a page would save the map again and report an update.
  if (!isTaken && isOwner && state.emailToPartition[email]?.partition === partition) return unchanged;
  const assigned = assignAccountToPartition(state, email, partition, companyEntityId);
  saveAccountPartitionState(assigned.state);
  return { updated: true, evictedEmails: assigned.evictedEmails };
}

/** Notes the account that a page shows, unless the partition is another one's. */
export function rememberAccountPartition(seen: SeenAccount & { email: string }): AccountPartitionEntry | null {
  const place = readPlace(seen.email, seen);
  if (!place) return null;
  const { email, partition } = place;
  const state = loadAccountPartitionState();
  const known = state.emailToPartition[email];
  // Returned as it is, with its old time, and nothing is saved.
  if (known?.partition === partition && findOtherAccounts(state, partition, email).length === 0) return known;
  // Asked for shared partitions only; for an isolated one, `readPlace` has already made sure that
  // it belongs to this account.
  if (isSharedPartition(partition) && isTakenByOther(place)) return null;
  const next = enterAccount(state, place);
  saveAccountPartitionState(next);
  return next.emailToPartition[email] ?? null;
}

interface Place {
  email: string;
  partition: string;
  companyEntityId: string | undefined;
}

/** Null for what teaches nothing about accounts. */
function readPlace(seenEmail: string, { partition: seenPartition, companyEntityId, currentUrl = "" }: SeenAccount): Place | null {
  const email = normalizeAccountEmail(seenEmail);
  const partition = seenPartition.trim();
  // Keeps an account from being noted in another one's isolated partition, which is a case for the
  // contamination check.
  if (!email || !partition || !isPartitionOwnedByAccount(email, partition)) return null;
  // A missing address was read as "" above, so it is up to these two checks whether it counts.
  if (isLocalOrInternalUrl(currentUrl) || isAccountSignalExcludedUrl(currentUrl)) return null;
  return { email, partition, companyEntityId: companyEntityId?.trim() || undefined };
}

function isTakenByOther({ email, partition, companyEntityId }: Place): boolean {
  const state = loadAccountPartitionState();
  // Isolated partitions have no company behind them. On a shared one the owner counts even while
  // the map has him elsewhere: if Acme's account is Ana, the partition is taken for Bob although
  // her last place was Oak.
  const primary = isSharedPartition(partition) ? primaryEmailOf(state, companyEntityId) : "";
  return findOtherAccounts(state, partition, email).length > 0 || (primary !== "" && primary !== email);
}
