/*
 * Works out the next account map from the present one, without reading or saving it: the callers
 * load the state, pass it in and save the result. Entering and assigning both end in `enter`,
 * which writes the places and, where there is one, the company's owner.
 */
import { accountProfileLabel, isolatedPartitionForAccount } from "../account-email.ts";
import { byEmail, type AccountPartitionEntry, type AccountPartitionState } from "./account-map.ts";
import { isSharedPartition } from "../partition-names.ts";

type AccountPlace = Pick<AccountPartitionEntry, "email" | "partition" | "companyEntityId">;

/** "" while the company's shared partition belongs to nobody. */
export function primaryEmailOf({ primaryEmailByCompany }: AccountPartitionState, companyEntityId = ""): string {
  // Only own keys count, so an id such as "constructor" finds nothing inherited.
  return (Object.hasOwn(primaryEmailByCompany, companyEntityId) && primaryEmailByCompany[companyEntityId]) || "";
}

export function findOtherAccounts(state: AccountPartitionState, partition: string, email: string): AccountPartitionEntry[] {
  return Object.values(state.emailToPartition).filter((entry) => entry.partition === partition && entry.email !== email);
}

/** Notes where an account is. The first one on a company's shared partition becomes the company's own. */
export function enterAccount(state: AccountPartitionState, place: AccountPlace): AccountPartitionState {
  // Without a company this is true as well, but then there is no id to pass on, and nobody becomes
  // an owner.
  const isFirst = isSharedPartition(place.partition) && !primaryEmailOf(state, place.companyEntityId);
  return enter(state, [place], isFirst ? place.companyEntityId : undefined, place.email);
}

/** Gives a partition to one account alone; the others move to partitions of their own. */
export function assignAccountToPartition(
  state: AccountPartitionState,
  email: string,
  partition: string,
  companyEntityId?: string,
): { state: AccountPartitionState; evictedEmails: string[] } {
  const evicted = findOtherAccounts(state, partition, email);
  // The evicted keep their company; `enter` gives them a new label and time.
  const places = [
    ...evicted.map((entry) => ({ ...entry, partition: isolatedPartitionForAccount(entry.email) })),
    { email, partition, companyEntityId: companyEntityId || state.emailToPartition[email]?.companyEntityId },
  ];
  // Replaces the company's present owner, whereas `enterAccount` leaves one in place.
  const ownedCompany = isSharedPartition(partition) ? companyEntityId : undefined;
  return { state: enter(state, places, ownedCompany, email), evictedEmails: evicted.map((entry) => entry.email) };
}

function enter(
  { emailToPartition, primaryEmailByCompany }: AccountPartitionState,
  places: readonly AccountPlace[],
  ownedCompany: string | undefined,
  owner: string,
): AccountPartitionState {
  const entries = places.map(({ email, partition, companyEntityId }) => {
    return { email, partition, companyEntityId, profileLabel: accountProfileLabel(email, partition), updatedAt: Date.now() };
  });
  // Keyed by address, so a new place replaces the account's old one. The given state stays
  // unchanged.
  return {
    emailToPartition: { ...emailToPartition, ...byEmail(entries) },
    primaryEmailByCompany: ownedCompany ? { ...primaryEmailByCompany, [ownedCompany]: owner } : primaryEmailByCompany,
  };
}
