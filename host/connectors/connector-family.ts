import type { IncomingMessage } from "node:http";
import { credentialIdOf } from "#common/connectors/credential-id.ts";
import type { ConnectorOperations, SchemaApiAnswer, SchemaApiRequest } from "#common/operations/connector-operations.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { callPublicAddress, describeFailure, Refusal } from "../server/outside-fetch.ts";
import { serviceRequest } from "./service-request.ts";
import { keepSecretsOf } from "./vaulted-secrets.ts";

const patienceMs = 25_000;
const largestAnswer = 4_000_000;

type Vault = Pick<VaultOperations, "vaultGetCredentials" | "vaultSave">;

/** Calls the services that the owner has connected. Their keys stay on this side. */
export function connectorFamily(vault: Vault): OperationFamily {
  const operations: ConnectorOperations = {
    vaultExecuteSchemaApi: (request) => callService(request, vault),
    vaultHasApiCredential: async ({ workspaceId, providerId }) => {
      const entry = await vault.vaultGetCredentials({ query: credentialIdOf(workspaceId, providerId), blindOnly: true });
      return { hasCredential: entry?.hasPassword ?? false };
    },
  };
  return () => operations;
}

async function callService(request: SchemaApiRequest, vault: Vault): Promise<SchemaApiAnswer> {
  const { schema, endpointId, workspaceId, providerId, confirmedByHuman, safeMode } = request;
  const endpoint = schema.endpointsJson.find(({ id }) => id === endpointId);
  if (!endpoint) return { ok: false, summary: `${schema.name} offers no "${endpointId}" here.`, fallbackToBrowser: true };
  if (endpoint.mutating && safeMode && !confirmedByHuman) return { ok: false, summary: `The owner has to agree to "${endpointId}" first.`, requiresHumanConfirmation: true };
  const entry = await vault.vaultGetCredentials({ query: credentialIdOf(workspaceId, providerId), liveWebviewUrl: endpoint.baseUrl });
  if (entry?.originBlocked) return { ok: false, summary: `The saved key belongs to ${entry.url}, and isn't sent to ${endpoint.baseUrl}.` };
  const hasKey = Boolean(entry?.password);
  // Some services answer a few calls without one.
  if (!hasKey && endpoint.mutating) return missingKey(schema.name);
  try {
    const { address, method, headers, body } = serviceRequest(endpoint, request, entry?.password ?? "");
    const answer = await callPublicAddress({ address, method, headers, body: Buffer.from(body) }, AbortSignal.timeout(patienceMs)).catch((error: unknown) => {
      throw error instanceof Refusal ? error : new Error((error as Error).name === "TimeoutError" ? `${schema.name} didn't answer within ${patienceMs / 1000} s.` : describeFailure(address, error));
    });
    const data = readAnswer(await textOf(answer));
    const { statusCode: status = 0 } = answer;
    if (!hasKey && (status === 401 || status === 403)) return missingKey(schema.name);
    if (status >= 400) return { ok: false, summary: describeRefusal(schema.name, status), data };
    const vaultedHandles = await keepSecretsOf(data, endpoint.responseSecretPaths ?? [], {
      providerId, name: schema.name, url: endpoint.baseUrl, companyName: entry?.companyName ?? "",
    }, vault);
    return { ok: true, summary: `${schema.name} answered "${endpointId}".`, data, ...(vaultedHandles.length > 0 && { vaultedHandles }) };
  } catch (error) {
    return { ok: false, summary: reasonOf(error) };
  }
}

function missingKey(name: string): SchemaApiAnswer {
  return { ok: false, summary: `There is no key for ${name}. The owner can add one in Settings, Business.`, fallbackToBrowser: true };
}

function describeRefusal(name: string, status: number): string {
  if (status === 401 || status === 403) return `${name} doesn't accept the saved key for this (${status}).`;
  if (status === 404) return `${name} knows nothing under that name (404).`;
  if (status === 429) return `${name} wants fewer calls for a while (429).`;
  return status >= 500 ? `${name} has trouble of its own (${status}). Try again later.` : `${name} refused this (${status}).`;
}

async function textOf(answer: IncomingMessage): Promise<string> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of answer) {
    size += (piece as Buffer).length;
    if (size > largestAnswer) throw new Error("The answer is too long. Ask for less at once.");
    pieces.push(piece as Buffer);
  }
  return Buffer.concat(pieces).toString();
}

function readAnswer(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
