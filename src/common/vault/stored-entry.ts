import { hasSameAccounts, isEncrypted } from "../net/public-site.ts";
import type { VaultEntry } from "../operations/vault-operations.ts";

/** An entry as a vault keeps it. */
export interface StoredEntry {
  entry: VaultEntry;
  /** Ids that callers gave it when it was there already. */
  otherIds: readonly string[];
  sealedSecret: string | null;
}

/** An entry as a window knows it, for the rules that choose among stored ones. */
export function withoutSecret(entry: VaultEntry): StoredEntry {
  return { entry, otherIds: [], sealedSecret: null };
}

/** Without a company and a project, every company may use it. */
const clearedByEmptyText = new Set(["username", "notes", "companyName", "projectName"]);

/** What a save makes of an entry, or of none. Everything that is not given stays. */
export function changedEntry(
  old: VaultEntry | undefined,
  change: Partial<Omit<VaultEntry, "password">>,
  hasNewSecret: boolean,
): Omit<VaultEntry, "id" | "hasPassword"> {
  const isGiven = ([name, value]: [string, unknown]) => value !== undefined && (value !== "" || clearedByEmptyText.has(name));
  const given: Partial<VaultEntry> = Object.fromEntries(Object.entries(change).filter(isGiven));
  // The old secret was saved for an encrypted page, and the whole network can read an open one.
  if (old && !hasNewSecret && given.url && !isEncrypted(given.url) && isEncrypted(old.url) && hasSameAccounts(old.url, given.url)) delete given.url;
  const renewed = hasNewSecret ? { authStatus: undefined, needsPasswordUpdate: undefined } : {};
  return { siteName: "Saved Site", url: "", username: "", notes: "", ...old, ...renewed, ...given, updatedAt: Date.now() };
}
