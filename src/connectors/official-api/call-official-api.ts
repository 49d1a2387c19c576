import type { SchemaApiAnswer, SchemaApiRequest } from "#common/operations/connector-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { AddonSchema } from "#knowledge/addons/addon-types.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { findService, findServiceCall, type WantedCall } from "./find-service-call.ts";
import { checkDisbursementAndSsrfGuard } from "./request-guard.ts";
import { activeWorkspaceId } from "./workspace.ts";

export interface AddonSchemaCall extends WantedCall {
  workspaceId: string;
  payload?: Readonly<Record<string, unknown>> | undefined;
  confirmedByHuman?: boolean | undefined;
  safeMode?: boolean | undefined;
}

export interface SchemaApiResult extends SchemaApiAnswer {
  provider: string;
}

type Execute = (request: SchemaApiRequest) => Promise<SchemaApiAnswer>;

/** Values that stand in the paths of calls, wherever the payload holds them. */
const pathNames = ["project", "account_id", "account_sid", "service", "sitekey", "name", "zone_id", "owner", "repo", "realmId", "shop", "domain_id"];

/** Runs one call of a service, with the key that the host knows. Never rejects. */
export async function executeAddonSchemaInMain(
  schema: AddonSchema, call: AddonSchemaCall, execute: Execute | undefined = getShellBridge()?.vaultExecuteSchemaApi,
): Promise<SchemaApiResult> {
  const { provider, workspaceId, payload = {}, confirmedByHuman = false, safeMode = false } = call;
  if (!execute) {
    return {
      ok: false, provider, fallbackToBrowser: true, summary: `The desktop shell's schema REST bridge is unavailable for "${schema.addon_id}". Fall back to the browser.`,
    };
  }
  const endpoint = findServiceCall(schema, call);
  const given = pathNames.flatMap((name) => (payload[name] ? [[name, String(payload[name])]] : []));
  const answer = await execute({
    providerId: schema.addon_id, workspaceId,
    schema: { addon_id: schema.addon_id, name: schema.name, domain: schema.domain, aliases: schema.aliases, endpointsJson: schema.endpointsJson },
    endpointId: endpoint?.id ?? call.action ?? "",
    pathParams: { ...Object.fromEntries(given), ...recordIn(payload["pathParams"]) },
    queryParams: recordIn(payload["queryParams"]),
    payload: { ...payload }, confirmedByHuman, safeMode,
  }).catch((error: unknown): SchemaApiAnswer => ({ ok: false, summary: reasonOf(error) }));
  return { ...answer, provider, summary: answer.summary || "Schema REST request completed." };
}

/** The one way to the services that the owner has connected. Never rejects. */
export async function callOfficialApi({ workspaceId = activeWorkspaceId(), ...call }: Omit<AddonSchemaCall, "workspaceId"> & { workspaceId?: string }): Promise<SchemaApiResult> {
  const { provider } = call;
  const guard = checkDisbursementAndSsrfGuard({ ...call, confirmedByHuman: call.confirmedByHuman ?? false });
  if (guard.blocked) return { ok: false, provider, summary: guard.reason, requiresHumanConfirmation: true };
  const schema = findService(call);
  if (!schema) return { ok: false, provider, summary: `The studio knows no calls of "${provider}". Work on its website instead.`, fallbackToBrowser: true };
  // Some calls take what is looked for as it was said.
  const takesQuery = findServiceCall(schema, call)?.pathTemplate.includes("{query}");
  const payload = { ...(takesQuery && call.query && { query: call.query }), ...call.payload };
  return executeAddonSchemaInMain(schema, { ...call, payload, workspaceId });
}

function recordIn(value: unknown): Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value) ? { ...value } : {};
}
