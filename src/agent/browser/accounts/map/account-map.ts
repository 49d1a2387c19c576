import { z } from "zod";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { accountProfileLabel, isPartitionOwnedByAccount, normalizeAccountEmail } from "../account-email.ts";

export interface AccountPartitionEntry {
  email: string;
  partition: string;
  profileLabel: string;
  companyEntityId?: string | undefined;
  updatedAt: number;
}

/** Which account is signed in where. */
export interface AccountPartitionState {
  /** By the account's e-mail address: each has one partition. */
  emailToPartition: Readonly<Record<string, AccountPartitionEntry>>;
  /** By company: the account that its shared partition belongs to. */
  primaryEmailByCompany: Readonly<Record<string, string>>;
}

const accountPartitions = storedRecord<AccountPartitionState>({
  key: "daravor_account_partitions_v1",
  schema: z.unknown().transform(sanitizeAccountPartitionState),
  initial: { emailToPartition: {}, primaryEmailByCompany: {} },
});

export function loadAccountPartitionState(): AccountPartitionState {
  return accountPartitions.getState();
}

export function saveAccountPartitionState(state: AccountPartitionState): void {
  accountPartitions.update(() => state);
}

/** Leaves out what can't be read, and accounts in a partition that isn't theirs. */
export function sanitizeAccountPartitionState(stored: unknown): AccountPartitionState {
  const { emailToPartition, primaryEmailByCompany } = storedStateSchema.parse(stored);
  const entries = Object.entries(emailToPartition).flatMap(([key, row]) => {
    const entry = storedEntrySchema.parse(row);
    const email = normalizeAccountEmail(entry.email) || normalizeAccountEmail(key);
    const partition = entry.partition.trim();
    if (!email || !partition || !isPartitionOwnedByAccount(email, partition)) return [];
    return [{ ...entry, email, partition, profileLabel: entry.profileLabel || accountProfileLabel(email, partition) }];
  });
  const primaries = Object.entries(primaryEmailByCompany).map(([company, email]) => [company, normalizeAccountEmail(email)]);
  return {
    emailToPartition: byEmail(entries),
    primaryEmailByCompany: Object.fromEntries(primaries.filter(([company, email]) => company && email)),
  };
}

export function byEmail(entries: readonly AccountPartitionEntry[]): Record<string, AccountPartitionEntry> {
  return Object.fromEntries(entries.map((entry) => [entry.email, entry]));
}

const text = z.string().catch("");

const storedEntrySchema = z
  .object({
    email: text,
    partition: text,
    profileLabel: text,
    companyEntityId: z.string().optional().catch(undefined),
    updatedAt: z.number().catch(() => Date.now()),
  })
  .catch({ email: "", partition: "", profileLabel: "", updatedAt: 0 });

const storedStateSchema = z
  .object({
    emailToPartition: z.record(z.string(), z.unknown()).catch({}),
    primaryEmailByCompany: z.record(z.string(), text).catch({}),
  })
  .catch({ emailToPartition: {}, primaryEmailByCompany: {} });
