/*
 * Reads the web addresses out of a written plan and tells which of them the visits so far don't
 * cover. Plan and visits pass through the same normalising step, so that spelling doesn't matter,
 * and are then compared by host, project, account and path. The comparison is lenient: a page near
 * the planned one can count as a visit.
 */
import { parseWebAddress } from "#common/net/address.ts";

interface PlanAddress {
  host: string;
  path: string;
  project: string;
  account: string;
}

const skippingHeading = /^#{1,4}(?!#).*(?:already confirmed|no need to re-?check|do not|example)/i;
const heading = /^#{1,4}\s/;
const forbiddenVisit = /^(?:[-*•]\s*)?(?:do\s+not|don['’]?t|never)\s+(?:open|visit|go\s+to|navigate|switch)\b/i;
/** Ends before the marks that belong to the sentence around it. */
const webAddress = /https?:\/\/[^\s"'`“”‘’<>)\]]*[^\s"'`“”‘’<>)\].,;:!?]/gi;
const exampleHosts = new Set(["example.com", "example.org", "example.net", "yourdomain.com"]);
const mostUrls = 8;

/** The pages that a plan or goal wants to be visited, each once. */
export function extractPlanUrls(planText: string): string[] {
  const urls = new Map<string, string>();
  let isSkipping = false;
  for (const line of planText.split("\n").map((text) => text.trim())) {
    // Has to be tested before the plain heading, which would match too and end the skipping. The
    // level plays no part: a "### Pages" below "## Example" is read again.
    if (skippingHeading.test(line)) isSkipping = true;
    else if (heading.test(line)) isSkipping = false;
    if (isSkipping || forbiddenVisit.test(line)) continue;
    for (const [url] of line.matchAll(webAddress)) {
      const address = readAddress(url);
      if (!address || exampleHosts.has(address.host)) continue;
      // Other parameters and the fragment aren't part of the key, so addresses that differ only
      // there count as one page.
      const key = Object.values(address).join(" ");
      if (!urls.has(key)) urls.set(key, url);
      // Stops at eight different pages; the rest of the plan isn't read.
      if (urls.size === mostUrls) return [...urls.values()];
    }
  }
  return [...urls.values()];
}

/** The pages of the plan that no visit comes near. */
export function findUnvisitedPlanUrls(planText: string, visitedUrls: readonly string[]): string[] {
  // Addresses that can't be read are dropped. The whole text is kept in lower case for the search
  // for project and account.
  const visits = visitedUrls.flatMap((url) => {
    const address = readAddress(url);
    return address ? [{ ...address, text: url.toLowerCase() }] : [];
  });
  return extractPlanUrls(planText).filter((url) => {
    const planned = readAddress(url);
    return planned && !visits.some((visit) => isVisitOf(planned, visit));
  });
}

function isVisitOf(planned: PlanAddress, visit: PlanAddress & { text: string }): boolean {
  // Either host may be the subdomain of the other.
  const isSameHost = visit.host === planned.host || visit.host.endsWith(`.${planned.host}`) || planned.host.endsWith(`.${visit.host}`);
  if (!isSameHost) return false;
  // A planned page that names no project accepts a visit to any; the account below works alike.
  if (planned.project !== visit.project && !visit.text.includes(planned.project)) return false;
  if (planned.account !== visit.account && !visit.text.includes(planned.account)) return false;
  // Lets a page count under another parent: "/console" is met by "/p/blue/console". Segments under
  // four characters, such as "new", are too common for that.
  const lastSegment = planned.path.slice(planned.path.lastIndexOf("/") + 1);
  return planned.path === "/"
    || visit.path === planned.path
    || visit.path.startsWith(`${planned.path}/`)
    // The start page is above every other, but nobody has seen those there.
    || (visit.path !== "/" && planned.path.startsWith(`${visit.path}/`))
    || (lastSegment.length >= 4 && visit.path.includes(lastSegment));
}

function readAddress(url: string): PlanAddress | null {
  const address = parseWebAddress(url);
  if (!address) return null;
  const parameter = (name: string) => address.searchParams.get(name)?.trim().toLowerCase() ?? "";
  return {
    host: address.host.replace(/^www\./, ""),
    path: address.pathname.toLowerCase().replace(/(?<!\/)\/+$/, "") || "/",
    project: parameter("project"),
    account: parameter("account") || parameter("realmId"),
  };
}
