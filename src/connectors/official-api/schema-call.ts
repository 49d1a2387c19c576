import { isRecord } from "#common/is-record.ts";
import type { SchemaApiAnswer, SchemaApiRequest } from "#common/operations/connector-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { pickAddonEndpoint } from "#knowledge/addons/addon-picker.ts";
import type { AddonSchema } from "#knowledge/addons/addon-types.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

/** The first text given for the call picks it. */
export interface AddonSchemaCall {
  provider: string;
  action?: string | undefined;
  endpoint?: string | undefined;
  query?: string | undefined;
  workspaceId: string;
  payload?: Readonly<Record<string, unknown>> | undefined;
  /** Only the owner's own yes to this very call sets it. */
  confirmedByHuman?: boolean | undefined;
  safeMode?: boolean | undefined;
  /** A key that he has just pasted, in place of the saved one. */
  triedKey?: string | undefined;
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
  const { provider, workspaceId, action, payload = {}, confirmedByHuman = false, safeMode = false, triedKey } = call;
  if (!execute) {
    return {
      ok: false, provider, fallbackToBrowser: true, summary: `The desktop shell's schema REST bridge is unavailable for "${schema.addon_id}". Fall back to the browser.`,
    };
  }
  const endpoint = pickAddonEndpoint(schema, [action, call.endpoint, call.query].find((text) => text?.trim()) ?? "");
  const given = pathNames.flatMap((name) => (payload[name] ? [[name, String(payload[name])]] : []));
  const answer = await execute({
    providerId: schema.addon_id, workspaceId,
    schema: { addon_id: schema.addon_id, name: schema.name, domain: schema.domain, aliases: schema.aliases, endpointsJson: schema.endpointsJson },
    endpointId: endpoint?.id ?? action ?? "",
    pathParams: { ...Object.fromEntries(given), ...recordIn(payload["pathParams"]) },
    queryParams: recordIn(payload["queryParams"]),
    payload: { ...payload }, confirmedByHuman, safeMode, ...(triedKey && { triedKey }),
  }).catch((error: unknown): SchemaApiAnswer => ({ ok: false, summary: reasonOf(error) }));
  return { ...answer, provider, summary: answer.summary || "Schema REST request completed." };
}

function recordIn(value: unknown): Record<string, unknown> {
  return isRecord(value) ? { ...value } : {};
}
