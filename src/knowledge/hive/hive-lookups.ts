// Not built yet.
import type { SitePlaybook } from "../playbooks/playbook-types.ts";

/** Asks the Deva for a workflow, and keeps what it answers. */
export async function lookupHiveDomainPlaybook(_domain: string, _intent: string): Promise<SitePlaybook | null> {
  return null;
}
