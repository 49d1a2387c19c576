import { keepNewest } from "#common/keep-newest.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { unwrapRedirectUrl } from "#common/net/redirect-unwrap.ts";
import { isSearchPage } from "#common/net/web-search.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { writtenAddressesIn } from "../../navigation-guards/written-addresses.ts";

/** Where links stood that the agent has read, each as `normalizeUrlForComparison` writes it. What somebody has only written there is in none. */
export interface LinkPlaces {
  /** On a page of the very site that they lead to. */
  own: ReadonlySet<string>;
  /** Of these, the ones in the site's frame. */
  framed: ReadonlySet<string>;
  /** Pages that were in front: somebody has judged their addresses already. */
  shown: ReadonlySet<string>;
  /** In the list of a search engine: its robots open all of that again and again, so opening it does nothing. */
  found: ReadonlySet<string>;
  /** The names of the sites that its robots go through in this way. */
  foundSites: ReadonlySet<string>;
  /** Among what a page tells, where anybody may have put them. */
  listed: ReadonlySet<string>;
  /** The site's own links in the page in front. */
  inFront: ReadonlyMap<string, PageLink>;
}

export interface PageLink {
  address: string;
  /** What the page calls it. */
  label: string;
}

type Agent = Pick<DockedBrowserAgent, "lastSnapshotFingerprints" | "lastElementFrames" | "lastHeadlessSnapshot">;

class Places implements LinkPlaces {
  readonly own = new Set<string>();
  readonly framed = new Set<string>();
  readonly shown = new Set<string>();
  readonly found = new Set<string>();
  readonly foundSites = new Set<string>();
  readonly listed = new Set<string>();
  inFront = new Map<string, PageLink>();
  /** What was taken over last. */
  page: Agent["lastSnapshotFingerprints"] | null = null;
  fetched: Agent["lastHeadlessSnapshot"] = null;
}

const placesBy = new WeakMap<Agent, Places>();
const mostKept = 5000;

/** With those of the page in front. */
export function linkPlacesOf(agent: Agent): LinkPlaces {
  const places = placesBy.get(agent) ?? new Places();
  placesBy.set(agent, places);
  if (places.page !== agent.lastSnapshotFingerprints) takePage(places, agent);
  if (places.fetched !== agent.lastHeadlessSnapshot) takeFetched(places, agent.lastHeadlessSnapshot);
  for (const kept of [places.own, places.framed, places.shown, places.found, places.foundSites, places.listed]) keepNewest(kept, mostKept);
  return places;
}

function takePage(places: Places, { lastSnapshotFingerprints: elements, lastElementFrames: frames }: Agent): void {
  places.page = elements;
  places.inFront = new Map();
  const [{ snapshotUrl = "" } = {}] = elements.values();
  if (snapshotUrl) places.shown.add(normalizeUrlForComparison(snapshotUrl));
  for (const [id, { href, label, snapshotUrl: page, isInFrame }] of elements) {
    const target = href && URL.parse(href, page)?.href;
    if (!target) continue;
    // A letter often lies in a part of its own.
    const isInPart = (frames.get(id) ?? []).length > 0;
    if (isInPart || !isInFrame || originKeyOf(target) !== originKeyOf(page)) places.listed.add(normalizeUrlForComparison(target));
    if (isInPart) continue;
    if (isSearchPage(page)) noteFound(places, page, target);
    // Many sites make a link of each address that somebody writes there.
    if (originKeyOf(target) !== originKeyOf(page) || writtenAddressesIn(label).length > 0) continue;
    const address = normalizeUrlForComparison(target);
    places.own.add(address);
    // A picture may lead there as well.
    if (label || !places.inFront.has(address)) places.inFront.set(address, { address: target, label });
    if (isInFrame) places.framed.add(address);
  }
}

function takeFetched(places: Places, page: Agent["lastHeadlessSnapshot"]): void {
  places.fetched = page;
  if (!page || !isSearchPage(page.url)) return;
  for (const [, target = ""] of page.elements.matchAll(/^link .*" -> (\S+)$/gm)) noteFound(places, page.url, target);
}

/** The engines' own pages that only send on to what they have found. */
const sendingOn = /^\/(?:url|l)\/?$/;

/** Its other own links may sign the owner out, or repeat what was searched for: somebody may have had the agent search for an address. */
function noteFound({ found, foundSites }: Places, page: string, link: string): void {
  const isItsOwn = (address: string) => originKeyOf(address) === originKeyOf(page);
  const target = unwrapRedirectUrl(link);
  const { pathname = "", searchParams = new URLSearchParams() } = URL.parse(target) ?? {};
  const sentTo = sendingOn.test(pathname) ? [...searchParams.values()].filter((value) => /^https?:\/\//i.test(value)) : [];
  const searched = webAddressesIn(URL.parse(page)?.searchParams.get("q") ?? "").map(normalizeUrlForComparison);
  for (const address of (isItsOwn(target) ? sentTo : [target]).map(normalizeUrlForComparison)) {
    if (isItsOwn(address) || searched.includes(address)) continue;
    found.add(address);
    foundSites.add(originKeyOf(address));
  }
}
