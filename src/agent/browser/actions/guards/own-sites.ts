import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { WordOrigins } from "#conversation/limits/word-origins.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";

const savedBy = new WeakMap<object, ReadonlySet<string>>();

/**
 * Where the owner has an account: sites by their names, and the addresses at which he signs in, with their folders. By his vault, or as the agent has
 * typed a password there in this chat. Such sites may know what is his, and whoever gets the agent to open something there acts in his name.
 */
export function ownSitesOf({ vaultEntries }: Pick<DockedBrowserAgent, "vaultEntries">, { secrets }: WordOrigins): ReadonlySet<string> {
  const saved = savedBy.get(vaultEntries) ?? new Set(vaultEntries.filter(({ hasPassword }) => hasPassword).flatMap(({ url = "" }) => placesOf(url)));
  savedBy.set(vaultEntries, saved);
  return secrets.size > 0 ? new Set([...saved, ...[...secrets.values()].filter(Boolean)]) : saved;
}

function placesOf(url: string): string[] {
  const address = normalizeUrlForComparison(url);
  return [originKeyOf(url), address, address.replace(/(?<=[^/]\/)[^/]*$/, "").replace(/\/$/, "")].filter(Boolean);
}
