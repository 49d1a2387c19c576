// Not built yet.
import type { SitePlaybook } from "./playbook-types.ts";

/** The best learned workflow for a page. */
export function findVerifiedPlaybookForUrl(_address: string): SitePlaybook | null {
  return null;
}

/** The proven workflow for what the owner asks, on the site at hand. */
export function findVerifiedHiveWorkflow(_prompt: string, _address?: string): SitePlaybook | null {
  return null;
}
