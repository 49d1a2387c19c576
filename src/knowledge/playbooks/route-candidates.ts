// Not built yet.
import type { PlaybookStep, SitePlaybook } from "./playbook-types.ts";

interface RouteStep extends Omit<PlaybookStep, "targetUrlPattern"> {
  url: string;
  canonicalDomainOverride?: string;
  subTabLabel?: string;
  intentCategoryOverride?: string;
  intentSummary?: string;
  localOnly?: boolean;
}

/** Whether steps are kept at all. Until then no page is asked for those of the owner. */
export function areRouteStepsKept(): boolean {
  return false;
}

/** Adds a step to the unproven workflow of its page. */
export function recordRouteCandidateStep(_step: RouteStep): SitePlaybook | null {
  return null;
}

/** The signal proves the workflow of the page. */
export function promoteRouteCandidate(
  _address: string,
  _confirmationSignal: string,
  _options?: { canonicalDomainOverride?: string; subTabLabel?: string },
): SitePlaybook | null {
  return null;
}
