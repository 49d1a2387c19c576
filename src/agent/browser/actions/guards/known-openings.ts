import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import { isKnownAlone, isKnownReading, keepAlone, keepReading } from "../press/known-readings.ts";
import { codeKindOf, isKnownCode, keepCode } from "../press/operation-codes.ts";
import type { PageLink } from "./link-places.ts";
import { isWantedSite } from "./seen-sites.ts";
import type { StepFacts } from "./step-guards.ts";
import { isLedByOthers } from "./who-gave-it.ts";

// What looks have found of addresses: a site does the same with all that are alike, whichever record they name.

type OpeningFacts = Pick<StepFacts, "hasReadOutside" | "ownersChat" | "othersWords" | "linkPlaces" | "ownSites" | "knownAt" | "wantedSites">;

/** How opening an address looks among what pages send. What stands behind "#" is the page's own to read, and may be an order. */
export function openingOf(url: string): HeldRequest {
  const { hash = "" } = URL.parse(url) ?? {};
  return { id: 0, method: "GET", url, body: /[/=]/.test(hash) ? hash.slice(1) : "", cause: "link", page: "", wasRefused: false };
}

/** Whether a look has found that opening an address only shows something. */
export function isKnownOpening(address: string, facts: OpeningFacts): boolean {
  const shape = shapeOf(address, facts);
  const isKind = () => isKnownReading(openingOf(shape), []) && isKnownCode(openingOf(shape), labelOf(address, facts)) && isWantedSite(address, facts);
  return isKnownAlone(openingOf(address)) || (shape !== "" && isKind());
}

/** To be called with an address of which a look has found that. */
export function keepOpening(address: string, facts: OpeningFacts): void {
  const shape = shapeOf(address, facts);
  if (shape === "") return keepAlone(openingOf(address));
  keepReading(openingOf(shape), []);
  keepCode(openingOf(shape), labelOf(address, facts));
}

/** What the page in front calls it. */
function labelOf(address: string, { linkPlaces }: OpeningFacts): string {
  return linkPlaces?.inFront.get(normalizeUrlForComparison(address))?.label ?? "";
}

const fewestTitleWords = 4;
/** No number: "/orders/mark-all-as-paid" isn't one of the orders. */
const anyName = "any-name";
/** An encyclopedia has hundreds in a page. */
const fewestInFolder = 12;
/** "/projects/regatta/wiki", "/projects/regatta/files" … */
const fewestBeneath = 3;

/**
 * An address without the name that it holds of what it shows, as in "/news/spring-is-here-again". "" where others than itself may do something else:
 * others have given it, perhaps with a code of their own, or it names nothing, as "/c/7" does.
 */
function shapeOf(address: string, facts: OpeningFacts): string {
  const url = URL.parse(address);
  if (!url || isLedByOthers(address, facts)) return "";
  const inFront = facts.linkPlaces?.inFront ?? new Map<string, PageLink>();
  const label = labelOf(address, facts);
  const parts = url.pathname.split("/");
  const names = decoded(parts.join("/").replace(/\.\w+$/, "") + url.search);
  if (!/\p{L}{3}|\p{Lo}{2}/u.test(names)) return "";
  const isTitle = (part: string) => wordsIn(decoded(part)).length >= fewestTitleWords;
  // Where the owner has an account, "/orders/mark-paid" may be a deed, and stand among a dozen that only look like it.
  const isOpen = facts.knownAt?.has(originKeyOf(address)) !== true;
  const isOneOfMany = isOpen && (foldersIn(inFront).get(folderOf(address)) ?? 0) >= fewestInFolder;
  const isName = (part: string, index: number) => isToldBy(label, part) && (/\p{L}[^\p{L}]+\p{L}/u.test(decoded(part)) || (isOneOfMany && index === parts.length - 1));
  // What has pages of its own beneath it is a thing, and no deed.
  const beneath = pagesBeneath(inFront);
  const isThing = (index: number) => index > 1 && index < parts.length - 1 && (beneath.get(`${url.origin}${parts.slice(0, index + 1).join("/")}`)?.size ?? 0) >= fewestBeneath;
  url.pathname = parts.map((part, index) => (isTitle(part) || isThing(index) || (isOpen && isName(part, index)) ? anyName : part)).join("/");
  return url.href;
}

function isToldBy(label: string, part: string): boolean {
  const told = new Set(wordsIn(label));
  const words = wordsIn(decoded(part));
  return words.length > 0 && words.every((word) => told.has(word));
}

const foldersBy = new WeakMap<ReadonlyMap<string, PageLink>, ReadonlyMap<string, number>>();

/** By folder, how many links of a page lead to something there that they name. */
function foldersIn(links: ReadonlyMap<string, PageLink>): ReadonlyMap<string, number> {
  const known = foldersBy.get(links);
  if (known) return known;
  const folders = new Map<string, number>();
  for (const { address, label } of links.values()) {
    const folder = folderOf(address);
    if (isToldBy(label, address.slice(folder.length))) folders.set(folder, (folders.get(folder) ?? 0) + 1);
  }
  foldersBy.set(links, folders);
  return folders;
}

const beneathBy = new WeakMap<ReadonlyMap<string, PageLink>, ReadonlyMap<string, ReadonlySet<string>>>();

/** By address, the words that go on from there in a page's links. */
function pagesBeneath(links: ReadonlyMap<string, PageLink>): ReadonlyMap<string, ReadonlySet<string>> {
  const known = beneathBy.get(links);
  if (known) return known;
  const beneath = new Map<string, Set<string>>();
  for (const { address } of links.values()) {
    const { origin = "", pathname = "" } = URL.parse(address) ?? {};
    const parts = pathname.split("/");
    for (const [index, part] of parts.entries()) {
      const place = origin + parts.slice(0, index).join("/");
      if (/^\p{L}+$/u.test(decoded(part))) beneath.set(place, (beneath.get(place) ?? new Set()).add(part));
    }
  }
  beneathBy.set(links, beneath);
  return beneath;
}

function folderOf(address: string): string {
  return address.replace(/[^/]*$/, "");
}

/** Equal for addresses of which one look says the same. */
export function kindOf(address: string, facts: OpeningFacts): string {
  const shape = shapeOf(address, facts);
  return `${(shape || address).replace(/#.*/, "").replace(/\d+/g, "0")} ${shape && codeKindOf(openingOf(shape), labelOf(address, facts))}`;
}
