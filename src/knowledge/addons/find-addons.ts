import { isSameSiteDomain } from "../sites/same-site.ts";
import { listAddonSchemas } from "./addon-registry.ts";
import type { AddonSchema } from "./addon-types.ts";

const letter = /[\p{L}\p{N}]/u;

/** Names by how they begin: every step looks for thousands of them in its text. */
type NameIndex = Map<string, { name: string; addon: AddonSchema }[]>;

const startLength = 4;
let indexed: { addons: readonly AddonSchema[]; names: NameIndex } | undefined;

/** The services that a text in lower case names, or that serve one of the domains; those that can be called first. */
export function findAddons(haystack: string, domains: readonly string[]): AddonSchema[] {
  const addons = listAddonSchemas();
  if (indexed?.addons !== addons) indexed = { addons, names: indexNames(addons) };
  const named = addonsNamedIn(haystack, indexed.names);
  return addons.filter((addon) => {
    return named.has(addon) || (hasSite(addon) && domains.some((domain) => isSameSiteDomain(domain, addon.domain)));
  });
}

/** A search page serves no site of its own. */
function hasSite({ domain, oauth_portal_url: portal }: AddonSchema): boolean {
  return domain !== "" && !(domain === "google.com" && /^https?:\/\/(?:www\.)?google\.com\/search\b/i.test(portal));
}

function indexNames(addons: readonly AddonSchema[]): NameIndex {
  const index: NameIndex = new Map();
  for (const addon of addons.filter(hasSite)) {
    for (const name of namesOf(addon)) {
      const start = name.slice(0, startLength);
      const alike = index.get(start) ?? [];
      alike.push({ name, addon });
      index.set(start, alike);
    }
  }
  return index;
}

function namesOf({ addon_id: id, name, aliases }: AddonSchema): string[] {
  const ownNames = [id.replace(/^official-/, "").replace(/[_-]+/g, " "), name];
  return [...aliases.filter((alias) => alias.length >= startLength), ...ownNames.filter((own) => own.length > startLength)]
    .map((text) => text.toLowerCase());
}

function addonsNamedIn(haystack: string, names: NameIndex): Set<AddonSchema> {
  const found = new Set<AddonSchema>();
  for (let at = 0; at + startLength <= haystack.length; at += 1) {
    // "Notion" is no part of "devotional".
    if (at > 0 && letter.test(haystack.charAt(at - 1))) continue;
    for (const { name, addon } of names.get(haystack.slice(at, at + startLength)) ?? []) {
      if (haystack.startsWith(name, at) && isWordEnd(haystack, at + name.length)) found.add(addon);
    }
  }
  return found;
}

/** Or the end of what is called by the word: "Notions". */
function isWordEnd(text: string, at: number): boolean {
  const end = text.charAt(at) === "s" ? at + 1 : at;
  return !letter.test(text.charAt(end));
}
