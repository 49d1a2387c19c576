import { z } from "zod";
import { readableField, readableText } from "#common/readable.ts";
import { entriesByName } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { botOfWindow } from "#platform/windows/main-window.ts";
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

const entrySchema = z.object({
  email: readableText,
  partition: z.string().trim().min(1),
  profileLabel: readableText,
  companyEntityId: readableField(z.string()),
  updatedAt: z.number().catch(() => Date.now()),
});

const accountPartitions = storedRecord<AccountPartitionState>({
  key: "daravor_account_partitions_v1",
  schema: z.object({
    emailToPartition: entriesByName(entrySchema).catch(() => ({})),
    primaryEmailByCompany: entriesByName(z.string()).catch(() => ({})),
  }),
  initial: { emailToPartition: {}, primaryEmailByCompany: {} },
});

/** A bot's own window signs in for itself: the other windows never go by it, nor it by them. A look at its pages tells it anew. */
let inBotWindow: AccountPartitionState = { emailToPartition: {}, primaryEmailByCompany: {} };

/** Without accounts in a partition that isn't theirs. */
export function loadAccountPartitionState(): AccountPartitionState {
  const { emailToPartition, primaryEmailByCompany } = botOfWindow() === null ? accountPartitions.getState() : inBotWindow;
  const entries = Object.entries(emailToPartition).flatMap(([key, entry]) => {
    const email = normalizeAccountEmail(entry.email) || normalizeAccountEmail(key);
    if (!email || !isPartitionOwnedByAccount(email, entry.partition)) return [];
    return [{ ...entry, email, profileLabel: entry.profileLabel || accountProfileLabel(email, entry.partition) }];
  });
  const primaries = Object.entries(primaryEmailByCompany).map(([company, email]) => [company, normalizeAccountEmail(email)]);
  return {
    emailToPartition: byEmail(entries),
    primaryEmailByCompany: Object.fromEntries(primaries.filter(([company, email]) => company && email)),
  };
}

export function saveAccountPartitionState(state: AccountPartitionState): void {
  if (botOfWindow() === null) accountPartitions.update(() => state);
  else inBotWindow = state;
}

export function byEmail(entries: readonly AccountPartitionEntry[]): Record<string, AccountPartitionEntry> {
  return Object.fromEntries(entries.map((entry) => [entry.email, entry]));
}
