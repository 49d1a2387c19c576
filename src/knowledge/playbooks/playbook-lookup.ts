/*
 * Finds the stored playbook to go by for a page, an intent or a prompt, and gives null if there is
 * none. The first two look-ups split the address into domain and path and pass over playbooks that
 * failed twice. The one by intent falls back on the one by page, and that one on the built-in
 * playbooks. The look-up by prompt leaves the choice to decidePlaybookHit and then checks that the
 * task is the same.
 */
import { isSameSiteDomain } from "../sites/same-site.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { builtInSitePlaybooks } from "./built-in-site-playbooks.ts";
import { doesTaskOf } from "./matching/same-task.ts";
import { decidePlaybookHit } from "./playbook-hit.ts";
import { computePlaybookHash } from "./playbook-normalizer.ts";
import { isMultiStepPlaybook } from "./playbook-steps.ts";
import { listPlaybooksOf } from "./playbook-store.ts";
import type { SitePlaybook } from "./playbook-types.ts";
import { companyAtWork } from "./whose-way.ts";

/**
 * Successes give 10 points at most, so they can't reach this alone. One matching word and two
 * successes do: 10 + 2.
 */
const fewestPoints = 12;

/** The best learned workflow for a page. */
export function findVerifiedPlaybookForUrl(address: string, canonicalDomainOverride = ""): SitePlaybook | null {
  const { domain, urlPathPattern } = parseSiteUrl(address, canonicalDomainOverride);
  if (domain === "unknown") return null;
  const isOfPage = (playbook: SitePlaybook) =>
    playbook.urlPathPattern === urlPathPattern && playbook.failCount < 2 && isSameSiteDomain(playbook.domain, domain);
  const [best] = listPlaybooksOf((site) => isSameSiteDomain(site, domain))
    .filter((playbook) => isOfPage(playbook) && (playbook.status ?? "verified") === "verified")
    .toSorted((one, other) =>
      Number(isMultiStepPlaybook(other)) - Number(isMultiStepPlaybook(one)) || other.successCount - one.successCount);
  return best ?? builtInSitePlaybooks.find(isOfPage) ?? null;
}

/** The best learned workflow of the site for an intent, which is given trimmed and in lower case. */
export function findPlaybookForIntent(address: string, intent: string, canonicalDomainOverride = ""): SitePlaybook | null {
  const { domain, urlPathPattern } = parseSiteUrl(address, canonicalDomainOverride);
  const usable = listPlaybooksOf((site) => isSameSiteDomain(site, domain)).filter(({ status, failCount }) => status !== "candidate" && failCount < 2);
  // The intent goes into the hash as it is given, while the stored one is in lower case. Capitals
  // here would miss the exact playbook.
  const exactHash = computePlaybookHash(domain, urlPathPattern, intent, companyAtWork());
  const exact = usable.find(({ playbookHash }) => playbookHash === exactHash);
  if (exact && isMultiStepPlaybook(exact)) return exact;

  const query = intent.toLowerCase().trim();
  const [best] = usable
    .map((playbook) => ({ playbook, points: pointsFor(playbook, query, urlPathPattern) }))
    .filter(({ points }) => points >= fewestPoints)
    .toSorted((one, other) => other.points - one.points);
  if (!best) return exact ?? findVerifiedPlaybookForUrl(address, canonicalDomainOverride);
  // A one-step playbook of the very intent gives way to a whole way, but not to another single
  // step with more points.
  return exact && !isMultiStepPlaybook(best.playbook) ? exact : best.playbook;
}

function pointsFor(playbook: SitePlaybook, query: string, urlPathPattern: string): number {
  const { urlPathPattern: path, subTabLabel = "", intentCategory, intentSummary, successCount } = playbook;
  const text = [path, subTabLabel, intentCategory, intentSummary].join(" ").toLowerCase();
  // Every text includes the empty one, so without the first check an empty query would give all
  // playbooks these points.
  const isAsked = query !== "" && (intentCategory.includes(query) || query.includes(intentCategory) || text.includes(query));
  const words = query.replace(/^page_map_/, "").split(/[^a-z\d/]+/).filter((word) => word.length >= 3);
  return Math.min(10, successCount)
    + (isMultiStepPlaybook(playbook) ? 120 : 0)
    + (path === urlPathPattern ? 40 : 0)
    + (isAsked ? 25 : 0)
    + 10 * words.filter((word) => text.includes(word)).length;
}

/** The proven workflow for the very task that the owner sets. What else may help with it stands in the learned routes. */
export function findVerifiedHiveWorkflow(prompt: string, address = ""): SitePlaybook | null {
  const { matchedPlaybook } = decidePlaybookHit({ userPrompt: prompt, currentUrl: address });
  // The right site and a similar intent aren't enough: a prompt that also asks for something else
  // gets null here.
  return matchedPlaybook && doesTaskOf(prompt)(matchedPlaybook) ? matchedPlaybook : null;
}
