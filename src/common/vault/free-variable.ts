import { hasSameAccounts } from "../net/public-site.ts";
import type { VaultEntry } from "../operations/vault-operations.ts";
import { anyVariable } from "./secret-names.ts";

/** All of these would share one name, and the second key take the first one's place. */
export function freeVariable(entries: readonly Pick<VaultEntry, "entryType" | "username" | "url">[], url: string): string {
  const keys = entries.filter(({ entryType, username }) => entryType === "api_key" && username.startsWith(anyVariable));
  const ofSite = url && keys.find((entry) => hasSameAccounts(entry.url, url));
  if (ofSite) return ofSite.username;
  let name = anyVariable;
  for (let number = 2; keys.some(({ username }) => username === name); number++) name = `${anyVariable}_${number}`;
  return name;
}
