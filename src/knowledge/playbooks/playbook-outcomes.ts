import { escapePattern } from "#common/text/escape-pattern.ts";
import { isSameSiteDomain } from "../sites/same-site.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { endCleanRuns } from "../skills/learning/clean-runs.ts";
import { listPlaybooksOf, loadSitePlaybookStore, saveSitePlaybookStore } from "./playbook-store.ts";
import type { SitePlaybook } from "./playbook-types.ts";
import { routeCandidateMap } from "./route-candidates.ts";

/** So many failures in a row hide a playbook, or undo its last repair. */
const mostFailures = 2;

/** What became of a way that was gone again. */
export function recordPlaybookOutcome(playbookHash: string, hasWorked: boolean): SitePlaybook | null {
  const store = loadSitePlaybookStore();
  const playbook = store.get(playbookHash);
  if (!playbook) return null;
  const updated = hasWorked
    ? { ...playbook, successCount: playbook.successCount + 1, failCount: 0, status: "verified" as const }
    : withFailure(playbook);
  updated.updatedAt = new Date().toISOString();
  saveSitePlaybookStore(store.set(playbookHash, updated));
  return updated;
}

function withFailure(playbook: SitePlaybook): SitePlaybook {
  const { previousStepsJson, previousVersionUpdatedAt: _, ...rest } = playbook;
  const failCount = playbook.failCount + 1;
  if (failCount < mostFailures || !previousStepsJson?.length) return { ...playbook, failCount };
  return { ...rest, stepsJson: previousStepsJson, playbookVersion: (playbook.playbookVersion ?? 1) + 1, failCount: 0, status: "verified" };
}

/** A step on this page failed: what was learned there counts for less. */
export function markRoutePlaybooksFailed(address: string, canonicalDomainOverride = ""): void {
  const { domain, urlPathPattern } = parseSiteUrl(address, canonicalDomainOverride);
  if (domain === "unknown") return;
  for (const key of routeCandidateMap.keys()) if (key.startsWith(`${domain}::${urlPathPattern}::`)) routeCandidateMap.delete(key);
  const ofPage = listPlaybooksOf((site) => isSameSiteDomain(site, domain)).filter((playbook) => playbook.urlPathPattern === urlPathPattern);
  if (ofPage.length === 0) return;
  const store = loadSitePlaybookStore();
  const updatedAt = new Date().toISOString();
  for (const playbook of ofPage) store.set(playbook.playbookHash, { ...playbook, failCount: playbook.failCount + 1, updatedAt });
  saveSitePlaybookStore(store);
}

/** Forgets what was learned about a page that is gone; gives the number of records removed. */
export function purgeDeadRoutePlaybooks(address: string): number {
  const { domain, urlPathPattern } = parseSiteUrl(address);
  if (domain === "unknown" || urlPathPattern === "/") return 0;
  // Whole paths: "/clients" lives on when "/client" is gone.
  const path = new RegExp(`${escapePattern(urlPathPattern)}(?![^\\s/?#"'])`, "i");
  const page = new RegExp(escapePattern(domain) + path.source, "i");
  const isGone = (playbook: SitePlaybook) => playbook.domain === domain && (
    playbook.urlPathPattern.toLowerCase() === urlPathPattern.toLowerCase()
    || path.test(playbook.verificationAssertion.expectedUrlContains ?? "")
    || playbook.stepsJson.some(({ description = "" }) => page.test(description)));

  const store = loadSitePlaybookStore();
  const [candidates, playbooks] = [routeCandidateMap, store].map((known) => {
    const gone = [...known].filter(([, playbook]) => isGone(playbook));
    for (const [key] of gone) known.delete(key);
    return gone.length;
  });
  if (playbooks) saveSitePlaybookStore(store);
  return (candidates ?? 0) + (playbooks ?? 0);
}

/** Called right after `markRoutePlaybooksFailed`: the clean runs on this page begin anew. */
export function markRouteFailureForLearning(address: string): void {
  endCleanRuns(address);
}
