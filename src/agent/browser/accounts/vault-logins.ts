import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { savedForPage } from "#common/vault/entry-choice.ts";
import { normalizeAccountEmail } from "./account-email.ts";
import { isolatedPrefix } from "./partition-names.ts";

export interface VaultLoginCandidate {
  email: string;
  /** The account's own partition, "" when it has none. */
  partition: string;
  entry: VaultEntry;
}

interface LoginSearch {
  vaultEntries?: readonly VaultEntry[];
  currentUrl?: string;
  preferredEmail?: string | undefined;
}

/** The host of an address that a login may belong to; "" for anything that only looks like one. */
export function extractLoginHost(address: string): string {
  const written = address.trim();
  const authority = /^https?:\/\/([^/?#]+)/i.exec(written)?.[1] ?? "";
  if (!/^[^\s@:]+(?::\d{1,5})?$/.test(authority)) return "";
  const host = URL.parse(written)?.hostname.toLowerCase().replace(/^www\./, "") ?? "";
  return /^[a-z0-9-]+(?:\.[a-z0-9-]+)*$/.test(host) ? host : "";
}

/** The saved accounts for a page, the likeliest first, each once. */
export function rankVaultLoginsForUrl({ vaultEntries = [], currentUrl = "", preferredEmail }: LoginSearch): VaultLoginCandidate[] {
  const host = extractLoginHost(currentUrl);
  if (!host) return [];
  const preferred = normalizeAccountEmail(preferredEmail);
  const ranked = savedForPage(vaultEntries.filter(({ entryType = "login" }) => entryType === "login"), currentUrl)
    .map((entry) => {
      const email = normalizeAccountEmail(entry.username);
      const partition = entry.partition?.startsWith(isolatedPrefix) ? entry.partition : "";
      const score = (preferred && email === preferred ? 1000 : 0)
        + (entry.authStatus === "needs_update" ? 0 : 200)
        + (partition ? 150 : 0)
        + (extractLoginHost(entry.url) === host ? 60 : 0);
      return { candidate: { email, partition, entry }, score };
    })
    .filter(({ candidate }) => candidate.email !== "")
    .toSorted((one, other) => other.score - one.score)
    .map(({ candidate }) => candidate);
  return ranked.filter(({ email }, index) => ranked.findIndex((earlier) => earlier.email === email) === index);
}
