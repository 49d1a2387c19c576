import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { isFreeRoute, mayActOnArrival } from "../guards/free-address.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { tellsNothing } from "../guards/told-words.ts";
import { isKnownReading, keepReading } from "./known-readings.ts";
import { isNameOfRecord } from "./part-kinds.ts";
import { pressOf } from "./press-of-step.ts";
import { partsOf, recordsIn, wordsOfName, type Part } from "./request-parts.ts";

/** What a page fetches from its own site. Its address may still sound like a deed, and of what it asks for as it opens, only such are held. */
export function isPlainFetch({ cause, method, url, headers = "", page, wasRefused, secretOf, isByItself }: HeldRequest): boolean {
  return cause === "script" && method === "GET" && headers === "" && isByItself !== "opening" && !wasRefused && secretOf === undefined && hasSameAccounts(url, page) && !soundsLikeDeed(url);
}

/**
 * Whether a request only fetches what a pressed link or row leads to, or the page in front anew. Opened by themselves, these addresses would load the same, and
 * nobody would have to look at that.
 */
export function fetchesOpened(request: HeldRequest, facts: StepFacts): boolean {
  if (!isPlainFetch(request)) return false;
  const { currentUrl, element: { use, address, button } } = facts;
  if (withoutHash(request.url) === withoutHash(currentUrl)) return !mayActOnArrival(currentUrl, facts);
  const hasTurned = withoutHash(request.page) !== withoutHash(currentUrl);
  if (isRecordOf(request.page, currentUrl, button)) return !soundsLikeDeed(request.page);
  return use === "link" && hasTurned && isBeneath(request.page, address) && hasSameAccounts(address, currentUrl) && isFreeRoute(address, facts, button);
}

/** Stands for the name of a field, where an address has that. */
const anyField = "any-field";

/**
 * Whether a field that offers a choice fetches its list, or what was chosen there, as a look has seen another field of this app do: "/orders/customer?page=1",
 * "/customer/7". A page could vote by the first, whatever its name.
 */
export function fetchesChoices(request: HeldRequest, action: AgentAction, facts: StepFacts): boolean {
  const asked = withoutFieldName(request, action, facts);
  return asked !== null && isKnownReading(asked, []);
}

/** To be called with what a look has found to read only, and with what has gone with a choice that it has found to be asked for. */
export function keepChoices(request: HeldRequest, action: AgentAction, facts: StepFacts): void {
  const asked = withoutFieldName(request, action, facts);
  if (asked) keepReading(asked, []);
}

/** Null where the address says more than the field's name, and which page of a list it is. */
function withoutFieldName(request: HeldRequest, action: AgentAction, facts: StepFacts): HeldRequest | null {
  if (pressOf(action) !== "choose" || !isPlainFetch(request)) return null;
  const { path, parts } = partsOf(request);
  const isOfPage = (value: string) => request.page.includes(value) && withoutChance(value) === "…";
  const [last = "", ...before] = path.split("/").filter(Boolean).reverse();
  const chosen = recordsIn(last);
  if (chosen.length > 0 && parts.length > 0) return null;
  const [name = "", ...others] = chosen.length > 0 ? before : [last, ...before];
  const [named, wanted, ofPage] = [wordsOfName(name), wordsOfName(facts.element.label), wordsOfName(URL.parse(request.page)?.pathname ?? "")];
  const isItsName = wanted.length > 0 && wanted.every((word) => named.includes(word)) && named.every((word) => wanted.includes(word) || ofPage.includes(word));
  const option = actionText(action, "text", "option", "value");
  const isOption = (value: string) => value === option && tellsNothing(option, request.url, facts);
  const saysNoMore = recordsIn(others.join("/")).every(isOfPage) && parts.every((part) => isOfPage(part.value) || isPageNumber(part) || isOption(part.value));
  if (!isItsName || !saysNoMore) return null;
  return { ...request, url: new URL(`/${[...others.toReversed(), anyField, ...chosen].join("/")}`, request.url).href };
}

/**
 * Whether a field looks up what is being typed into it, as it offers what begins so. Nobody has pressed anything yet. The text itself was judged before it
 * was typed, or is judged once it leaves.
 */
export function looksUpTyped(request: HeldRequest, action: AgentAction, { typedText }: StepFacts): boolean {
  if (pressOf(action) !== "fill" || !isPlainFetch(request)) return false;
  const { path, parts } = partsOf(request);
  const isTyped = ({ value }: Part) => value.length >= shortestSearch && typedText.startsWith(value);
  return recordsIn(path).length === 0 && parts.some(isTyped) && parts.every((part) => isTyped(part) || !/[\p{L}\p{N}]/u.test(part.value) || isPageNumber(part));
}

/** Live searches begin after a few letters. */
const shortestSearch = 2;

/** Such as that of a page, or of the entries on it. */
function isPageNumber(part: Part): boolean {
  return /^\d{1,3}$/.test(part.value) && !isNameOfRecord(part);
}

/** Whether a row of the list in front has opened its record: "/orders" has turned into "/orders/8f3a9d11e6". No button has so long a name. */
function isRecordOf(page: string, list: string, row: string): boolean {
  const [shown, before] = [URL.parse(page), URL.parse(list)];
  const folder = `${before?.pathname.replace(/\/$/, "")}/`;
  if (!shown || shown.origin !== before?.origin || !shown.pathname.startsWith(folder)) return false;
  return /^(?:\d+|…)$/.test(withoutChance(shown.pathname.slice(folder.length))) && wordsIn(row).length > longestCommand;
}

const longestCommand = 3;

/** A link to "/orders" may go on to "/orders/open". */
function isBeneath(page: string, address: string): boolean {
  const [shown, wanted] = [URL.parse(page), URL.parse(address)];
  if (!shown || shown.origin !== wanted?.origin) return false;
  return wanted.pathname === "/" ? shown.pathname === "/" : `${shown.pathname}/`.startsWith(`${wanted.pathname.replace(/\/$/, "")}/`);
}

function withoutHash(address: string): string {
  return address.replace(/#.*$/, "");
}
