import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { isFreeLink, mayActOnArrival } from "../guards/free-by-fact.ts";
import type { StepFacts } from "../guards/step-guards.ts";

/** What a page fetches from its own site. Its address may still sound like a deed. */
export function isPlainFetch({ cause, method, url, headers = "", page, wasRefused, secretOf }: HeldRequest): boolean {
  return cause === "script" && method === "GET" && headers === "" && !wasRefused && secretOf === undefined && hasSameAccounts(url, page) && !soundsLikeDeed(url);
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
  return use === "link" && hasTurned && isBeneath(request.page, address) && hasSameAccounts(address, currentUrl) && isFreeLink(address, facts, button);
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
