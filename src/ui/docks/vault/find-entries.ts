import { ownerOf } from "#agent/browser/accounts/company-records.ts";
import { siteNamed } from "#common/net/address.ts";
import { shownAddress } from "#common/net/shown-address.ts";
import { holdsWords } from "#common/text/holds-words.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { entryKinds } from "./entry-kinds.ts";

const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });

/** The entries that speak of every word of the search, by name. */
export function findEntries(entries: readonly VaultEntry[], search: string): VaultEntry[] {
  const found = entries.filter((entry) => {
    const { siteName, username, notes, entryType = "login" } = entry;
    return holdsWords([siteName, username, siteOf(entry), notes, ownerOf(entry), entryKinds[entryType].label].join("\n"), search.trim());
  });
  return found.toSorted((one, other) => compare(one.siteName, other.siteName) || compare(one.username, other.username));
}

/** By company: first what the one on screen may use, then what only another one may. */
export function groupEntries(
  entries: readonly VaultEntry[],
  { companyName, usable }: { companyName: string; usable: readonly VaultEntry[] },
): { company: string; entries: VaultEntry[] }[] {
  const groups = new Map<string, VaultEntry[]>([[companyName, []]]);
  for (const entry of entries) {
    const company = usable.includes(entry) ? companyName : ownerOf(entry);
    groups.set(company, [...(groups.get(company) ?? []), entry]);
  }
  return [...groups].map(([company, own]) => ({ company, entries: own })).filter((group) => group.entries.length > 0);
}

/** The host, or what was saved in its place. */
export function siteOf({ url }: VaultEntry): string {
  return shownAddress(siteNamed(url)) || url;
}
