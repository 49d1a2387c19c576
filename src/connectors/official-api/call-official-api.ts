import { findServiceCall } from "./find-service-call.ts";
import { checkDisbursementAndSsrfGuard } from "./request-guard.ts";
import { executeAddonSchemaInMain, type AddonSchemaCall, type SchemaApiResult } from "./schema-call.ts";
import { activeWorkspaceId } from "./workspace.ts";

export type OfficialApiCall = Omit<AddonSchemaCall, "workspaceId"> & { workspaceId?: string };

/** `address`: where the answer comes from, "https://teas.test/tables": a number may mean something else in each list. */
export type OfficialApiAnswer = SchemaApiResult & { address?: string };

/** The one way to the services that the owner has connected. Never rejects. */
export async function callOfficialApi({ workspaceId = activeWorkspaceId(), ...call }: OfficialApiCall): Promise<OfficialApiAnswer> {
  const { provider } = call;
  const found = findServiceCall({ ...call, workspaceId });
  if ("problem" in found) return { ok: false, provider, summary: found.problem, fallbackToBrowser: found.isOnWebsite };
  const { schema, endpoint } = found;
  const isReading = !endpoint.mutating;
  const guard = checkDisbursementAndSsrfGuard({ ...call, confirmedByHuman: isReading || call.confirmedByHuman === true });
  if (guard.blocked) return { ok: false, provider, summary: guard.reason, requiresHumanConfirmation: call.confirmedByHuman !== true };
  // Some calls take what is looked for as it was said.
  const payload = { ...(endpoint.pathTemplate.includes("{query}") && call.query && { query: call.query }), ...call.payload };
  return { ...(await executeAddonSchemaInMain(schema, { ...call, provider: schema.addon_id, action: endpoint.id, payload, workspaceId })), address: endpoint.baseUrl + endpoint.pathTemplate };
}
