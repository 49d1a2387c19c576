/*
 * Decides whether a learned way is good enough to keep, stores it, and offers a cleaned copy to
 * the exchange. The order is fixed: check, store here, rewrite for others, send. A failed send
 * therefore costs nothing, as the local copy exists and the publication moves to the outbox. Code
 * blueprints take only the last two steps and aren't stored here.
 */
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { upsertSitePlaybook } from "../playbooks/playbook-store.ts";
import type { SitePlaybook } from "../playbooks/playbook-types.ts";
import { isNearbyHost } from "../sites/private-network-host.ts";
import { getHiveBaseUrl } from "./hive-address.ts";
import { hiveFetch } from "./hive-client.ts";
import { dropHiveOutboxItem, enqueueHiveOutboxItem } from "./hive-outbox.ts";
import type { CodeBlueprint, ExecutionProof, HivePublication } from "./hive-types.ts";
import { codeForOthers } from "./outgoing/code-for-others.ts";
import { playbookForOthers } from "./outgoing/playbook-for-others.ts";

/** "kept": on this computer only, where it belongs or because nobody else would have any use for it. */
type PublishOutcome = "invalid" | "kept" | "shared" | "queued";

const publishMs = 2_500;

/** Keeps a proven way through a site, and tells the exchange of it where that is allowed. False when it was refused, or waits to be sent. */
export async function publishVerifiedPlaybook(playbook: SitePlaybook, proof?: ExecutionProof): Promise<boolean> {
  const outcome = await keepAndSharePlaybook(playbook, proof);
  return outcome === "kept" || outcome === "shared";
}

export async function keepAndSharePlaybook(playbook: SitePlaybook, proof?: ExecutionProof): Promise<PublishOutcome> {
  const { valid, reason } = validatePlaybookForPublish(playbook, proof);
  if (!valid) {
    console.info(`[DaraVor Deva] A learned way was not kept: ${reason}`);
    return "invalid";
  }
  // One sign is enough to hold a way back: its own mark, a nearby domain, or a proof whose last
  // page was on a nearby host.
  const localOnly = playbook.localOnly || isNearbyHost(playbook.domain) || isNearAddress(proof?.observedUrlAfter);
  // The address is also "" while nothing may leave this computer, so in that mode nothing gets as
  // far as the outbox.
  const mayLeave = !localOnly && getHiveBaseUrl() !== "";
  const kept = upsertSitePlaybook({
    ...playbook,
    localOnly,
    status: "verified",
    confirmationSignal: proof?.confirmationSignal || playbook.confirmationSignal,
    source: mayLeave ? "hive_vault" : "local",
  });
  // Made from the stored record, not from the argument, so it carries the status and signal set
  // above. Null here ends in "kept", whether it may not leave or nothing of it is fit for others.
  const payload = mayLeave ? playbookForOthers(kept) : null;
  if (!payload) return "kept";
  const isShared = await publish(payload.playbookHash, {
    type: "playbook",
    payload,
    executionProof: {
      verifiedAt: proof?.verifiedAt || new Date().toISOString(),
      httpStatus: proof?.httpStatus ?? 200,
      domProgressed: proof ? Boolean(proof.domProgressed) : true,
      confirmationSignal: proof ? proof.confirmationSignal : kept.confirmationSignal || "dom_progressed",
    },
  });
  return isShared ? "shared" : "queued";
}

/** A pattern of code that a compiler has accepted. True when the exchange has it; else it waits to be sent, where there is one. */
export async function publishCodeBlueprint(blueprint: CodeBlueprint): Promise<boolean> {
  if (!getHiveBaseUrl()) return false;
  // Rewritten before it is handed on, so the outbox too holds only the form meant for others.
  return publish(blueprint.blueprintHash, { type: "code_blueprint", payload: codeForOthers(blueprint) });
}

function validatePlaybookForPublish(playbook: SitePlaybook, proof?: ExecutionProof): { valid: boolean; reason: string } {
  const reason = reasonAgainst(playbook, proof);
  return { valid: reason === "", reason };
}

/**
 * Gives the first reason that applies, "" for none. The playbook's own record comes before the
 * proof, so even a good proof doesn't admit a candidate or one with two failures.
 */
function reasonAgainst(playbook: SitePlaybook, proof: ExecutionProof | undefined): string {
  if (!playbook.stepsJson?.length) return "empty_playbook_steps";
  const { status, failCount, successCount, confirmationSignal } = playbook;
  if (status === "candidate" || status === "invalid") return `unverified_macro_status_${status}`;
  if (failCount >= 2) return "high_fail_count_stale_selector";
  // Without a proof, the past has to vouch for it: a confirmation signal or at least one success.
  if (!proof) return confirmationSignal || successCount >= 1 ? "" : "execution_proof_required";
  const { httpStatus = 200 } = proof;
  // A missing status counts as 200. Redirects such as 302 pass, while 404 gives
  // "http_status_failed_404".
  if (httpStatus < 200 || httpStatus >= 400) return `http_status_failed_${httpStatus}`;
  return proof.domProgressed || proof.confirmationSignal ? "" : "missing_dom_or_confirmation_progression";
}

async function publish(dedupeKey: string, publication: HivePublication): Promise<boolean> {
  const call = { method: "POST", body: JSON.stringify(publication) } as const;
  // Null comes back at once while the breaker is offline, and also after a timeout or a refusal.
  // All of these lead to the outbox, where a newer publication with the same key replaces the
  // older one.
  const reply = await hiveFetch("/api/hive/publish", call, { timeoutMs: publishMs });
  if (reply?.["ok"] === true) dropHiveOutboxItem(dedupeKey);
  else enqueueHiveOutboxItem({ ...publication, dedupeKey });
  return reply?.["ok"] === true;
}

function isNearAddress(address = ""): boolean {
  // Only web pages are judged. An empty address or one like "about:blank" counts as not near.
  const page = /^https?:/i.test(address) ? parseWebAddress(address) : null;
  return page !== null && isNearbyHost(hostOf(page));
}
