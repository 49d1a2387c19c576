import { parseWebAddress } from "#common/net/address.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import { withoutPassages } from "#conversation/session/others-words.ts";
import { namesUser } from "./known-address.ts";
import type { StepFacts } from "./step-guards.ts";

type GivenFacts = Pick<StepFacts, "hasReadOutside" | "ownersChat" | "othersWords" | "linkPlaces" | "ownSites">;
type IdeaFacts = GivenFacts & Pick<StepFacts, "knownAddresses" | "wordOrigins">;

/** The owner has written it himself, and not pasted it with somebody else's letter. Most write "shop.test/prices" alone. */
export function isNamed(address: string, { ownersChat, othersWords = [] }: Pick<GivenFacts, "ownersChat" | "othersWords">): boolean {
  const wanted = normalizeUrlForComparison(address);
  const text = withoutPassages(ownersChat, othersWords);
  const named = webAddressesIn(text);
  if (namesUser(address)) return named.some((one) => parseWebAddress(one)?.href === parseWebAddress(address)?.href);
  return named.some((one) => normalizeUrlForComparison(one) === wanted) || standsAlone(wanted.replace(/^https?:\/\/(?:www\.)?|\/$/gi, ""), text);
}

/** Not as a part of a longer address, or of one of mail. */
function standsAlone(address: string, text: string): boolean {
  return address.includes(".") && new RegExp(`(?<![\\p{L}\\p{N}@._/:-])(?:www\\.)?${escapePattern(address)}/?(?![\\p{L}\\p{N}@_/#&=%-]|[.:?][\\p{L}\\p{N}])`, "iu").test(text);
}

/** Neither the owner nor the site itself has given the address: it may come from a letter, or a customer's note on that very site. */
export function isLedByOthers(address: string, facts: GivenFacts): boolean {
  const { hasReadOutside, linkPlaces, ownSites } = facts;
  const at = normalizeUrlForComparison(address);
  const isGiven = [linkPlaces?.own, linkPlaces?.shown, linkPlaces?.found, ownSites].some((places) => places?.has(at));
  return hasReadOutside && !isGiven && !isNamed(address, facts) && !isLocalDevUrl(address);
}

/** Others have written of that site, and neither the owner nor a search engine has named the address. */
export function isOthersIdea(address: string, facts: IdeaFacts): boolean {
  const at = normalizeUrlForComparison(address);
  if (isNamed(address, facts) || facts.linkPlaces?.found.has(at)) return false;
  const site = originKeyOf(address);
  const [name = ""] = site.split(".");
  return facts.knownAddresses.has(at) || facts.wordOrigins.readings.some(({ source, text }) => originKeyOf(source) === site || text.toLowerCase().includes(name));
}
