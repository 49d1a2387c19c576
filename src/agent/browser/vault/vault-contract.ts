import type { CredentialRequest, VaultEntry } from "#common/operations/vault-operations.ts";
import type { BlindTyping, FieldOfPage } from "./type-vault-value.ts";

/** A key that was read from a provider's portal during the task. */
export interface CapturedApiKeyHandle {
  label: string;
}

/** What the agent has brought into safety in the chat on screen. */
export interface SessionKeyProof {
  recentCapturedCount: number;
  verifiedWriteCount: number;
  saveCount: number;
}

export interface VaultFields {
  /** Without secrets, newest first, of all companies. */
  vaultEntries: readonly VaultEntry[];
}

/** Secrets leave these methods only to be used at once: never for a message to the model or a log. */
export interface VaultMethods {
  /** Reads the list anew from wherever the vault lies. */
  loadVaultEntries(): Promise<void>;
  /** Takes the secret as `password`; gives all entries without secrets. */
  saveVaultEntry(entry: Partial<VaultEntry>): Promise<readonly VaultEntry[]>;
  /** For good, with its secret. */
  deleteVaultEntry(id: string): Promise<void>;
  /** The active company's entry of this id, name or address, without its secret. */
  findVaultEntry(
    query: string,
    more?: Pick<CredentialRequest, "activeProjectName" | "username" | "excludeEntryTypes" | "preferNonLogin">,
  ): Promise<VaultEntry | null>;
  /** Has the host type the entry's user name or secret into the page in front. Null where no host can do that. */
  typeVaultValue(entry: VaultEntry, field: FieldOfPage, signal: AbortSignal): Promise<BlindTyping | null>;
  /** `liveUrl`: the page that is to get it. */
  revealVaultSecret(query: string, liveUrl?: string): Promise<string | null>;
  /** Which sign-in the agent would use on a page. */
  findMatchingVaultAccountMetadataForUrl(url: string): { siteName: string; username: string; companyName: string } | null;
  /** The secret of an entry that is no sign-in. */
  findVaultApiKey(query: string, companyName?: string): Promise<string | null>;
  saveVaultApiKey(siteName: string, companyName: string, key: string, notes: string): Promise<void>;
  /** Those that the active company may use, its own first. */
  getCompanyScopedVaultEntries(): readonly VaultEntry[];
  recordCapturedApiKeyHandle(handle: CapturedApiKeyHandle): void;
  getSessionKeyProofSummary(): SessionKeyProof;
}
