/*
 * Keeps two sets of switches in the owner's storage: which connectors are on in a workspace, and
 * what the agent may do with each of them there. Connections share one text per workspace, while
 * scopes have one per workspace and connector. Reading falls back to "not connected" and to the
 * connector's usual scopes when nothing is stored.
 */
import { z } from "zod";
import { normalizeWorkspaceId } from "#common/connectors/credential-id.ts";
import { ownersText } from "#platform/storage/owners-text.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { activeWorkspaceId } from "../official-api/workspace.ts";
import type { AppConnector } from "./connector-types.ts";

type Switches = Readonly<Record<string, boolean>>;
const switchesSchema = z.record(z.string(), z.boolean());

const connectionsOf = (workspaceId: string) => ownersText("daravor_workspace_universal_connections_v1", workspaceId, switchesSchema);
const scopesOf = (workspaceId: string, connectorId: string) => ownersText("daravor_workspace_app_scopes_v1", `${workspaceId}_${connectorId}`, switchesSchema);

/** Whether the agent may use a connector in a workspace. */
export function isConnectorConnected(connector: AppConnector, workspaceId = activeWorkspaceId()): boolean {
  // Needs no key, so it counts as connected in every workspace, whatever is stored.
  if (connector.tier === "zero_config") return true;
  const project = projectHub.getState().projects.find(({ id }) => normalizeWorkspaceId(id) === normalizeWorkspaceId(workspaceId));
  const stack = project?.companyStack?.connectedApiProviders ?? [];
  // A provider in the project's company stack counts as connected even without a stored switch.
  if (connector.officialProviderId && stack.includes(connector.officialProviderId)) return true;
  return connectionsOf(normalizeWorkspaceId(workspaceId)).value?.[connector.id] ?? false;
}

export function setConnected({ id }: Pick<AppConnector, "id">, isConnected: boolean, workspaceId: string): void {
  const connections = connectionsOf(workspaceId);
  // Disconnecting drops the entry instead of storing false. The id is used as given, while
  // isConnectorConnected reads under the normalized one, so callers pass it normalized.
  const { [id]: _, ...others } = connections.value ?? {};
  connections.write(isConnected ? { ...others, [id]: true } : others);
}

export function getConnectorScopes({ id, scopes }: Pick<AppConnector, "id" | "scopes">, workspaceId = activeWorkspaceId()): Switches {
  const usual = scopes.map((scope) => [scope.id, !scope.lockedHumanApproval && scope.defaultEnabled] as const);
  // Stored switches replace the usual ones as a whole; the two aren't merged.
  return scopesOf(normalizeWorkspaceId(workspaceId), id).value ?? Object.fromEntries(usual);
}

export function setConnectorScope(connector: Pick<AppConnector, "id" | "scopes">, scopeId: string, isEnabled: boolean, workspaceId: string): Switches {
  const isLocked = connector.scopes.some(({ id, lockedHumanApproval }) => id === scopeId && lockedHumanApproval);
  // A scope locked for human approval stays false even when asked to be on. The full set is
  // written, so later changes to the defaults no longer show for this workspace and connector.
  const next = { ...getConnectorScopes(connector, workspaceId), [scopeId]: isEnabled && !isLocked };
  scopesOf(normalizeWorkspaceId(workspaceId), connector.id).write(next);
  return next;
}

/** An app that is added later under the same name begins with the usual ones. */
export function forgetConnectorScopes({ id }: Pick<AppConnector, "id">, workspaceId: string): void {
  scopesOf(workspaceId, id).remove();
}
