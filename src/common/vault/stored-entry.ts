import type { VaultEntry } from "../operations/vault-operations.ts";

/** An entry as a vault keeps it. */
export interface StoredEntry {
  entry: VaultEntry;
  /** Ids that callers gave it when it was there already. */
  otherIds: readonly string[];
  sealedSecret: string | null;
}

const clearedByEmptyText = new Set(["username", "notes"]);

/** What a save makes of an entry, or of none. Everything that is not given stays. */
export function changedEntry(
  old: VaultEntry | undefined,
  change: Partial<Omit<VaultEntry, "password">>,
  hasNewSecret: boolean,
): Omit<VaultEntry, "id" | "hasPassword"> {
  const isGiven = ([name, value]: [string, unknown]) => value !== undefined && (value !== "" || clearedByEmptyText.has(name));
  const given: Partial<VaultEntry> = Object.fromEntries(Object.entries(change).filter(isGiven));
  const renewed = hasNewSecret ? { authStatus: undefined, needsPasswordUpdate: undefined } : {};
  return { siteName: "Saved Site", url: "", username: "", notes: "", ...old, ...renewed, ...given, updatedAt: Date.now() };
}
