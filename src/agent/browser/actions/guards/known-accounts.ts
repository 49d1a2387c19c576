import { z } from "zod";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { namesSite, originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { WordOrigins } from "#conversation/limits/word-origins.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";

/** Where the owner is known, by the names of the sites. */
export interface KnownAccounts {
  /** He has an account there, and works with it here. With the addresses at which he signs in, and their folders. */
  ownSites: ReadonlySet<string>;
  /** All sites that may know him: whoever gets the agent to open something there acts in his name. A site can bring that about by itself, so it frees nothing. */
  knownAt: ReadonlySet<string>;
}

type Agent = Pick<DockedBrowserAgent, "vaultEntries" | "tabs">;

/** Sites at which a password was typed in any chat: most owners sign in only once. */
const typedAt = storedRecord<string[]>({ key: "daravor_account_sites_v1", schema: entriesOf(z.string()), initial: [] });
/** Sites that remember somebody who came without one: the browser has seen that, or their pages say so. */
const signedInAt = storedRecord<string[]>({ key: "daravor_signed_in_sites_v1", schema: entriesOf(z.string()), initial: [] });
const mostKept = 500;

/** To be called when a password is typed there. */
export function noteAccount(address: string): void {
  note(typedAt, address);
}

/** To be called where a page says that somebody is signed in. He may have come by a link from a mail. */
export function noteSignedIn(address: string): void {
  note(signedInAt, address);
}

/** The owner may sign in himself, in the docked browser. */
export function followSignIns(): () => void {
  const stop = getShellBridge()?.onDockedViewEvent?.((event) => {
    if (event.type === "signed-in") note(event.hasTyped ? typedAt : signedInAt, event.url);
  });
  return stop ?? (() => {});
}

function note(sites: typeof typedAt, address: string): void {
  const site = originKeyOf(address);
  if (site && !sites.getState().includes(site)) sites.update((known) => [...known, site].slice(-mostKept));
}

const savedBy = new WeakMap<object, ReadonlySet<string>>();

export function knownAccountsOf({ vaultEntries, tabs }: Agent, { secrets }: WordOrigins, ownersChat: string): KnownAccounts {
  const saved = savedBy.get(vaultEntries) ?? new Set(vaultEntries.filter(({ hasPassword }) => hasPassword).flatMap(({ url = "" }) => placesOf(url)));
  savedBy.set(vaultEntries, saved);
  const typed = typedAt.getState();
  const ownSites = new Set([...saved, ...[...secrets.values()].filter(Boolean), ...namedIn(ownersChat, typed)]);
  const shown = tabs.flatMap(({ url, signedInAccount }) => (signedInAccount ? [originKeyOf(url)] : []));
  return { ownSites, knownAt: new Set([...ownSites, ...typed, ...signedInAt.getState(), ...shown]) };
}

let lastNamed: { ownersChat: string; sites: readonly string[]; named: readonly string[] } = { ownersChat: "", sites: [], named: [] };

/** Each step asks for it, and a chat may be long. */
function namedIn(ownersChat: string, sites: readonly string[]): readonly string[] {
  if (lastNamed.ownersChat !== ownersChat || lastNamed.sites !== sites) lastNamed = { ownersChat, sites, named: sites.filter((site) => namesSite(ownersChat, site)) };
  return lastNamed.named;
}

function placesOf(url: string): string[] {
  const address = normalizeUrlForComparison(url);
  return [originKeyOf(url), address, address.replace(/(?<=[^/]\/)[^/]*$/, "").replace(/\/$/, "")].filter(Boolean);
}
