import { firstCharacters } from "#common/text/first-characters.ts";
import { jsonInReply } from "#common/text/json-in-reply.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { normalizeSitePlaybook } from "../playbooks/playbook-normalizer.ts";
import type { PlaybookStep, SitePlaybook } from "../playbooks/playbook-types.ts";
import { publishVerifiedPlaybook } from "./hive-publish.ts";
import type { ExecutionProof } from "./hive-types.ts";

type AddonCandidateDraft =
  | { ok: true; candidate: SitePlaybook; modelUsed: string }
  | { ok: false; modelUsed: string; reason: string };

const longestSnapshot = 4_500;
const draftMs = 45_000;
const systemPrompt = "You are Vyra Bot Tavrent Deva Seeder. Analyze the visible [#ID] DOM snapshot (and attached screenshot if present) and output "
  + 'ONLY a JSON object {"steps":[{"action":"click|type|select|scroll","exactText":"...","ariaRole":"...","ariaName":"...","cssSelector":"...",'
  + '"description":"..."}]} using ONLY real selectors visible on the page. Never invent selectors.';

/** Has the local model write the first workflow of a site. It is neither kept nor published here. */
export async function draftAddonCandidatePlaybook(request: {
  domain: string;
  urlPathPattern: string;
  addonName: string;
  intentCategory: string;
  intentSummary: string;
  domSnapshotText: string;
  screenshotDataUrlOrBase64?: string;
}): Promise<AddonCandidateDraft> {
  const { addonName, intentCategory, intentSummary, domSnapshotText, screenshotDataUrlOrBase64: screenshot } = request;
  const domain = request.domain.trim().toLowerCase().replace(/^www\./, "");
  const { ok, text, model: modelUsed, reason } = await localModelHost.runLocalOllamaStep({
    workflowRole: "sparse_moe_seeder",
    priority: "P2",
    callerLabel: "fleetHiveVault:draftAddonCandidate",
    timeoutMs: draftMs,
    preferNoThink: true,
    images: screenshot ? [screenshot] : undefined,
    systemPrompt,
    userPrompt: [
      `Add-On: ${addonName} (${domain}${request.urlPathPattern})`, `Goal: ${intentSummary}`, "",
      "[LIVE DOM SNAPSHOT]:", firstCharacters(domSnapshotText, longestSnapshot),
    ].join("\n"),
  });
  const refuse = (why: string): AddonCandidateDraft => ({ ok: false, modelUsed, reason: why });
  if (!ok || !text) return refuse(reason ?? "local_moe_draft_failed");
  if (!/\{.*\}/s.test(text)) return refuse("no_json_in_moe_output");
  const draft = jsonInReply(text) as { steps?: unknown } | undefined;
  if (!draft) return refuse("invalid_moe_json");
  if (!Array.isArray(draft.steps) || draft.steps.length === 0) return refuse("empty_draft_steps");
  const candidate = normalizeSitePlaybook({
    domain,
    urlPathPattern: request.urlPathPattern || "/",
    intentCategory,
    intentSummary,
    stepsJson: draft.steps as PlaybookStep[],
    verificationAssertion: {
      expectedUrlContains: domain,
      confirmationSignals: ["url_progressed", "toast_confirmed", "table_extracted", "download_started"],
    },
    status: "candidate",
  });
  return { ok: true, candidate, modelUsed };
}

/** A step on its site has proved the draft. */
export async function publishPendingAddonCandidate(candidate: SitePlaybook, proof: ExecutionProof): Promise<void> {
  await publishVerifiedPlaybook({ ...candidate, status: "verified", successCount: 1 }, proof);
}
