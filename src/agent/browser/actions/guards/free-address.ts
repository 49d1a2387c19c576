import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { keepNewest } from "#common/keep-newest.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import { unwrapRedirectUrl } from "#common/net/redirect-unwrap.ts";
import { isSearchPage } from "#common/net/web-search.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { knownServiceDomains } from "#common/services/named-services.ts";
import { decoded } from "#common/text/decoded.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { isKnownAlone } from "../press/known-readings.ts";
import { signIns } from "../press/press-of-step.ts";
import { holdsCode } from "./holds-code.ts";
import { isKnownAddress, namesUser } from "./known-address.ts";
import { isKnownOpening, kindOf, openingOf } from "./known-openings.ts";
import type { StepFacts } from "./step-guards.ts";
import { hasPrivateToTell, tellsNothing, wordsSentBy, type ToldFacts } from "./told-words.ts";
import { isLedByOthers, isNamed } from "./who-gave-it.ts";

type AddressFacts = ToldFacts & Pick<StepFacts, "othersWords" | "knownAddresses" | "runningApp" | "linkPlaces" | "knownAt" | "isInChrome">;

/** Whether opening an address does nothing and tells nobody anything. `linkText` is what the page calls it. */
export function isFreeAddress(address: string, facts: AddressFacts, linkText = ""): boolean {
  const target = unwrapRedirectUrl(address);
  const url = parseWebAddress(target);
  if (!url) return true;
  if (mayBeDeed(url.href, linkText, facts)) return false;
  // The owner has it open himself, and it learns nothing that leaves this computer.
  if (facts.runningApp && URL.parse(facts.runningApp)?.origin === url.origin) return true;
  const isGiven = isNamed(target, facts) || (!namesUser(target) && facts.ownSites?.has(normalizeUrlForComparison(target)) === true);
  if (!isGiven && isNameMadeUp(url, facts)) return false;
  // Whoever leads on to it reads the rest.
  if (target !== address && !isKnownAddress(address, facts) && !tellsNothing(besideTarget(address, target), address, facts)) return false;
  return isGiven || isKnownAddress(target, facts) || tellsNothing(wordsSentBy(target), target, facts);
}

function besideTarget(address: string, target: string): string {
  return [...URL.parse(address)?.searchParams ?? []].flatMap(([name, value]) => (value === target ? [] : [/\d/.test(name) ? name : "", value])).join(" ");
}

/**
 * "4711.test", "ana-is-ill.far.test": whoever has the site reads the name, too, and so does whoever is asked where it is. Once the owner's own affairs were
 * read, any name may tell of them: "nine-eight-five.test".
 */
function isNameMadeUp({ hostname, href }: URL, facts: AddressFacts): boolean {
  const { hasReadOutside, ownersChat, knownAddresses, knownAt, wordOrigins: { readings } } = facts;
  const name = hostname.replace(/^www\./, "");
  const site = originKeyOf(href);
  const isWellKnown = knownAt?.has(site) === true || isSearchPage(href) || knownServiceDomains(site.split(".", 1)[0] ?? "").includes(site) || isKnownOpening(href, facts);
  const mayTell = name !== site || /\d{3}/.test(name) || (!isWellKnown && hasPrivateToTell(href, facts));
  if (!hasReadOutside || !mayTell || isLocalDevUrl(href)) return false;
  const stands = [ownersChat, ...readings.flatMap(({ source, text }) => [source, text])].some((text) => text.toLowerCase().includes(name));
  return !stands && ![...knownAddresses].some((known) => URL.parse(known)?.hostname.endsWith(name));
}

/** Whether opening an address may be the deed itself: "/u/eve/follow" and "/orders/5/R" don't say in every language what they do. */
function mayBeDeed(address: string, linkText: string, facts: AddressFacts): boolean {
  const { hasReadOutside, linkPlaces } = facts;
  const at = normalizeUrlForComparison(address);
  const isFirstPage = URL.parse(address)?.pathname === "/";
  if (linkPlaces?.found.has(at) || isKnownOpening(address, facts)) return false;
  if (soundsLikeDeed(address, linkText)) return true;
  if (!hasReadOutside || linkPlaces?.framed.has(at)) return false;
  if (isLedByOthers(address, facts)) return tellsMore(address) || isAboutRecord(address) || (!isFirstPage && mayKnowOwner(address, facts));
  // Where he signs in, he has been himself.
  const isJudgedBefore = linkPlaces?.shown.has(at) || facts.ownSites?.has(at) === true || isNamed(address, facts) || isLocalDevUrl(address);
  if (isJudgedBefore || !linkPlaces?.own.has(at)) return tellsMore(address);
  // Where nobody knows the owner, each robot that follows links does the same.
  const isOpenToAll = linkPlaces.foundSites.has(originKeyOf(address)) && !mayKnowOwner(address, facts);
  return !isOpenToAll && (!isFirstPage || tellsMore(address));
}

/** Whoever gets the agent to open something there acts in the owner's name. In his own Chrome, he may be signed in anywhere. */
function mayKnowOwner(address: string, { knownAt, isInChrome }: AddressFacts): boolean {
  return isInChrome === true || knownAt?.has(originKeyOf(address)) === true;
}

/**
 * Whether a link may open that a page fetches for itself: it tells its site nothing new, and a page with a program of its own sends its deeds in other
 * ways.
 */
export function isFreeRoute(address: string, facts: AddressFacts, linkText = ""): boolean {
  const target = unwrapRedirectUrl(address);
  const isOwn = facts.linkPlaces?.own.has(normalizeUrlForComparison(target)) === true;
  return isOwn && !tellsMore(target) ? !soundsLikeDeed(target, linkText) : !mayBeDeed(target, linkText, facts);
}

/** Whether a document may open that a link of the page or a redirect leads to. */
export function isFreeOpening({ url, cause }: HeldRequest, { tool }: AgentAction, facts: StepFacts): boolean {
  const { currentUrl, element: { address, button } } = facts;
  if (url === address) return !mayBeDeed(unwrapRedirectUrl(url), button, facts);
  if (cause === "redirect" && signIns.has(tool) && hasSameAccounts(url, currentUrl) && isPlainPlace(url)) return true;
  // Whoever leads on has thought of that address himself.
  return isFreeAddress(url, facts, button) && (cause === "link" || !mayBeDeed(unwrapRedirectUrl(url), button, { ...facts, hasReadOutside: true }));
}

const mostBeside = 40;
const longestBeside = 200;

/** One link of each other kind in the page in front that would need a look as well: whoever looks at one can look at all. */
export function linksBeside(address: string, facts: AddressFacts): string[] {
  const kinds = new Map([[kindOf(address, facts), address]]);
  for (const { address: other, label } of facts.linkPlaces?.inFront.values() ?? []) {
    const kind = kindOf(other, facts);
    const isOfSite = originKeyOf(other) === originKeyOf(address) && other.length <= longestBeside;
    if (isOfSite && !kinds.has(kind) && !soundsLikeDeed(other, label) && mayBeDeed(other, label, facts)) kinds.set(kind, other);
  }
  return [...kinds.values()].slice(1, mostBeside + 1);
}

/** Whether a sign-in may have led to where something is done: "/login?next=/orders/12/cancel". */
export function mayLandOnDeed({ method, url, cause }: HeldRequest): boolean {
  return method === "GET" && (cause === "redirect" || soundsLikeDeed(url));
}

/** "/dashboard" */
function isPlainPlace(address: string): boolean {
  return /^\/[^/]*\/?$/.test(URL.parse(address)?.pathname ?? "") && !tellsMore(address) && !soundsLikeDeed(address);
}

/** Whether opening an address that others have given may do something, as "?logout=1" does. Of one that holds more than words, only a look can tell. */
export function mayAct(address: string): boolean {
  return soundsLikeDeed(address) || (tellsMore(address) && !isKnownAlone(openingOf(address)));
}

/** "/orders/7/ship", in any language, and "/s/17", which says nothing at all. What stands behind a day is the name of an article. */
function isAboutRecord(address: string): boolean {
  return /(?<!\/\d+)\/\d+\/\p{L}+\/?$|^\/\p{L}{1,3}\/\d+\/?$/u.test(decoded(URL.parse(address)?.pathname ?? ""));
}

/** "/x/Zk3" may lead on to anything, as the short links of letters do. */
function namesNothing(address: string): boolean {
  const last = decoded(URL.parse(address)?.pathname ?? "").split("/").findLast(Boolean) ?? "";
  return /^(?=.*\d)(?=.*\p{L})[\p{L}\d]{1,12}$/u.test(last);
}

/** "/t?an=7", "#/t?an=7" and "/c/8f3a9d" say more than the name of a page. */
function tellsMore(address: string): boolean {
  return (URL.parse(address)?.search ?? "") !== "" || holdsOrder(address);
}

/** What only the page's own program can read, or somebody who has got a code. */
function holdsOrder(address: string): boolean {
  const { pathname = "", search = "", hash = "" } = URL.parse(address) ?? {};
  return /[/=]/.test(hash) || holdsCode(pathname + search);
}

/** The addresses that were looked at last: what has only just been found to read is no reason to trust what its page sends. */
const lookedAt = new Set<string>();
const mostLookedAt = 50;

/** To be called with each address that a second look lets the agent open. */
export function noteLookedAt(address: string): void {
  lookedAt.add(normalizeUrlForComparison(address));
  keepNewest(lookedAt, mostLookedAt);
}

/** Whether what the page sends while it loads may be the deed: `/c/8f3a9d11e6` doesn't say what it does. */
export function mayActOnArrival(address: string, facts: StepFacts): boolean {
  if (address === "" || !facts.hasReadOutside || isNamed(address, facts) || isLocalDevUrl(address)) return false;
  const at = normalizeUrlForComparison(address);
  if (facts.linkPlaces?.found.has(at) || facts.linkPlaces?.framed.has(at)) return false;
  const isKnown = isKnownOpening(address, facts);
  if (soundsLikeDeed(address) && !isKnown) return true;
  if (!isLedByOthers(address, facts)) return (holdsOrder(address) && (lookedAt.has(at) || !isKnown)) || (lookedAt.has(at) && namesNothing(address));
  // What nobody has written so, such as "/admin", the agent knows by itself.
  return tellsMore(address) || isAboutRecord(address) || (mayKnowOwner(address, facts) && isKnownAddress(address, facts));
}
