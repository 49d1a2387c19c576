/*
 * Carries out a single call to a connected service and puts the outcome into words. Checks that
 * need no network come first; then the key comes from the vault, or from the request where one is
 * being tried, and the call goes out through `ask`. The key is struck from what comes back before
 * the body is read for refusals, pauses or new secrets. Calls that change something follow
 * stricter rules: they need a key, are noted in the audit chain once answered, and get no pause
 * after which to repeat them.
 */
import { findSavedKey } from "#common/connectors/saved-key.ts";
import { isRecord } from "#common/is-record.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isPlaceholderHost } from "#common/net/placeholder-host.ts";
import type { ConnectorOperations, SchemaApiAnswer, SchemaApiRequest } from "#common/operations/connector-operations.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { AuditChain } from "../audit/audit-chain.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { askService, type Ask } from "./ask-service.ts";
import { IncompleteKey, serviceRequest } from "./service-request.ts";
import { withoutKey } from "./without-key.ts";
import { keepSecretsOf } from "./vaulted-secrets.ts";

/** Where a service doesn't say how long it wants to be left alone. */
const usualPauseMs = 5000;

type Vault = Pick<VaultOperations, "vaultList" | "vaultGetCredentials" | "vaultSave">;

/** Calls the services that the owner has connected. Their keys stay on this side. */
export function connectorFamily(vault: Vault, audit: Pick<AuditChain, "append">, ask: Ask = askService): OperationFamily {
  const operations: ConnectorOperations = {
    vaultExecuteSchemaApi: (request) => callService(request, vault, audit, ask),
    vaultHasApiCredential: async ({ workspaceId, providerId }) => {
      const entry = await findSavedKey(vault, workspaceId, providerId, { blindOnly: true });
      // No entry for this workspace counts as no credential. The answer is a yes or no, without
      // the key.
      return { hasCredential: entry?.hasPassword ?? false };
    },
  };
  // The same object serves whoever asks, as nothing in it depends on the caller's context.
  return () => operations;
}

/**
 * Refusals are returned as `ok: false`, not thrown. What the vault, the building of the request or
 * the call itself throws ends in the catch below and becomes a summary too.
 */
async function callService(request: SchemaApiRequest, vault: Vault, audit: Pick<AuditChain, "append">, ask: Ask): Promise<SchemaApiAnswer> {
  const { schema: { name, endpointsJson }, endpointId, workspaceId, providerId, confirmedByHuman, safeMode, triedKey } = request;
  const endpoint = endpointsJson.find(({ id }) => id === endpointId);
  if (!endpoint) return { ok: false, summary: `${name} offers no "${endpointId}" here.`, fallbackToBrowser: true };
  if (endpoint.mutating && safeMode && !confirmedByHuman) return { ok: false, summary: `The owner has to agree to "${endpointId}" first.`, requiresHumanConfirmation: true };
  const address = parseWebAddress(endpoint.baseUrl);
  // This stands before the key is looked up, so it also holds for a key that is being tried, which
  // skips the vault's own check of the address.
  if (address && isPlaceholderHost(hostOf(address))) return { ok: false, summary: `The address of ${name} is only a placeholder (${endpoint.baseUrl}), so nothing was sent. The owner can add the app again, with the address of his account.` };
  try {
    // A tried key isn't in the vault yet, so `entry` stays null and the company name is missing
    // further down. Otherwise the vault gets the address the key is meant for, and can block it.
    const entry = triedKey ? null : await findSavedKey(vault, workspaceId, providerId, { liveWebviewUrl: endpoint.baseUrl });
    if (entry?.originBlocked) return { ok: false, summary: `The saved key belongs to ${entry.url}, and isn't sent to ${endpoint.baseUrl}.` };
    const key = triedKey ?? entry?.password ?? "";
    // Some services answer a few calls without one.
    if (!key && endpoint.mutating) return missingKey(name);
    const { status, data: answered } = await ask(name, serviceRequest(endpoint, request, key));
    // From here on `answered` mustn't be used: a service can repeat the key in its body, and
    // `data` goes back to the caller.
    const data = withoutKey(answered, key);
    const refusal = describeRefusal(name, status, data);
    if (endpoint.mutating) {
      const { companyEntityId } = resolveCompanyWorkspaceIdentity({ companyName: entry?.companyName });
      // By now the service has acted, so trouble with the audit chain is swallowed: a failure told
      // here would invite a second try of a change that is done.
      await audit.append([{ companyEntityId, category: "api_call", action: endpointId, target: name, outcome: refusal ? "failed" : "done", actor: "agent" }]).catch(() => {});
    }
    // A reading call went out without a key, so a 401 or 403 means that one is needed, not that
    // one was refused.
    if (!key && (status === 401 || status === 403)) return missingKey(name);
    const retryAfterMs = endpoint.mutating ? 0 : pauseWantedBy(status, data);
    // A 502 can come after the change was made, so this goes before the general refusal, whose
    // words for such a status are "Try again later."
    if (refusal && endpoint.mutating && status >= 500) {
      return { ok: false, summary: `${name} has trouble of its own (${status}), and may have done this all the same. See how it stands there before you try it again.`, data, mayBeDone: true };
    }
    // A 401 speaks against any key. A 400, or a body that says no, counts against a key just when
    // it is being tried and the body mentions keys: `{ ok: false, error: "invalid_auth" }` with
    // status 200 does.
    if (refusal) return { ok: false, summary: refusal, data, ...(retryAfterMs > 0 && { retryAfterMs }), isKeyRefused: status === 401 || (triedKey !== undefined && (status === 400 || saysNo(data)) && speaksOfKey(data)) };
    // A failure becomes its reason as a string, which the next check tells apart from the list of
    // handles.
    const vaultedHandles = await keepSecretsOf(data, endpoint.responseSecretPaths ?? [], { providerId, name, url: endpoint.baseUrl, companyName: entry?.companyName ?? "" }, vault).catch(reasonOf);
    // It is done all the same, and must not be tried again.
    if (typeof vaultedHandles === "string") return { ok: true, summary: `${name} has answered "${endpointId}", but the secret in its answer couldn't be kept: ${vaultedHandles}` };
    return { ok: true, summary: `${name} answered "${endpointId}".`, data, ...(vaultedHandles.length > 0 && { vaultedHandles }) };
  } catch (error) {
    return { ok: false, summary: reasonOf(error), ...(error instanceof IncompleteKey && { isKeyIncomplete: true }) };
  }
}

function missingKey(name: string): SchemaApiAnswer {
  return { ok: false, summary: `There is no key for ${name}. The owner can add one in the Bot Market, under Connectors.`, fallbackToBrowser: true, isKeyRefused: true };
}

/** "" for an answer to the call. */
function describeRefusal(name: string, status: number, data: unknown): string {
  // The order matters: the status is judged before the body, so a 401 with a web page in it is
  // still told as a refused key.
  if (status === 401) return `${name} doesn't accept this key (401). The owner can paste another one in the Bot Market, under Connectors.`;
  if (status === 403) return `The key for ${name} doesn't allow this (403).`;
  if (status === 404) return `${name} knows nothing under that name (404).`;
  if (status === 429) return `${name} wants fewer calls for a while (429).`;
  if (status >= 500) return `${name} has trouble of its own (${status}). Try again later.`;
  if (status >= 400) return `${name} refused this (${status}).`;
  if (saysNo(data)) return `${name} refused this.`;
  return isWebPage(data) ? `${name} sent a web page instead of an answer. It may want a new key, which the owner can paste in the Bot Market, under Connectors.` : "";
}

/** 0 where waiting wouldn't help. */
function pauseWantedBy(status: number, refusal: unknown): number {
  // A body of `{ retry_after: 3 }` with status 429 gives 3000 ms. A missing, zero or textual value
  // falls back to the usual pause.
  const wanted = isRecord(refusal) && (refusal["retryAfterSec"] ?? refusal["retry_after"]);
  if (status !== 429 && status < 500) return 0;
  return typeof wanted === "number" && wanted > 0 ? wanted * 1000 : usualPauseMs;
}

/** Others miss something else in the call, such as a date, and the key may be right. */
function speaksOfKey(refusal: unknown): boolean {
  // `key` followed by `":` is the name of a JSON property and says nothing about the key, so it
  // doesn't count by itself. `JSON.stringify` gives undefined for undefined, hence the "".
  return /(?:api|access)[ _-]?key|\bkey\b(?!":)|token|credential|auth/i.test(JSON.stringify(refusal) ?? "");
}

/** Some services refuse with the status of a success. */
function saysNo(data: unknown): boolean {
  // Just an explicit `false` counts; a body without these fields is no refusal.
  return isRecord(data) && (data["ok"] === false || data["success"] === false);
}

/** Where a key no longer holds, some lead to the page where people sign in. */
function isWebPage(data: unknown): boolean {
  return typeof data === "string" && /^\s*<(?:!doctype html|html)\b/i.test(data);
}
