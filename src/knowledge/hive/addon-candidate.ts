// Not built yet.
import type { SitePlaybook } from "../playbooks/playbook-types.ts";
import type { ExecutionProof } from "./hive-types.ts";

type AddonCandidateDraft =
  | { ok: true; candidate: SitePlaybook; modelUsed: string }
  | { ok: false; modelUsed: string; reason: string };

/** Has the local model write the first workflow of a site. It is neither kept nor published here. */
export async function draftAddonCandidatePlaybook(_request: {
  domain: string;
  urlPathPattern: string;
  addonName: string;
  intentCategory: string;
  intentSummary: string;
  domSnapshotText: string;
  screenshotDataUrlOrBase64?: string;
}): Promise<AddonCandidateDraft> {
  return { ok: false, modelUsed: "", reason: "local_moe_draft_failed" };
}

/** A step on its site has proved the draft. */
export async function publishPendingAddonCandidate(_candidate: SitePlaybook, _proof: ExecutionProof): Promise<void> {}
