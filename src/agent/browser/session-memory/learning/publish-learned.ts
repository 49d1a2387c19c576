import { publishVerifiedPlaybook } from "#knowledge/hive/hive-publish.ts";
import type { ExecutionProof } from "#knowledge/hive/hive-types.ts";
import type { SitePlaybook } from "#knowledge/playbooks/playbook-types.ts";

/** Nobody waits for it: what can't be published is kept for later by whoever publishes. */
export function publishLearned(
  playbook: SitePlaybook,
  confirmationSignal: string,
  observedUrlAfter: string,
  observedSelectorMatched?: string,
): void {
  const proof: ExecutionProof = { verifiedAt: new Date().toISOString(), domProgressed: true, confirmationSignal, observedUrlAfter };
  publishVerifiedPlaybook(playbook, { ...proof, ...(observedSelectorMatched && { observedSelectorMatched }) }).catch(() => {});
}
