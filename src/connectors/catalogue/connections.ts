import { z } from "zod";
import { credentialIdOf, normalizeWorkspaceId } from "#common/connectors/credential-id.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { credentialVault } from "#platform/vault/credential-vault.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { removeOfficialApiKey, saveOfficialApiKey } from "../official-api/credentials.ts";
import { activeWorkspaceId, companyOfWorkspace } from "../official-api/workspace.ts";
import { tryKey } from "../official-api/try-key.ts";
import type { AppConnector } from "./connector-types.ts";

type Switches = Readonly<Record<string, boolean>>;
const switchesSchema = z.record(z.string(), z.boolean());

/** Stands where a key would, and is none. */
export const noKeyMarker = "auto_generated_active";

const connectionsKey = (workspaceId: string) => `daravor_workspace_universal_connections_v1_${workspaceId}`;
const scopesKey = (workspaceId: string, connectorId: string) => `daravor_workspace_app_scopes_v1_${workspaceId}_${connectorId}`;

/** Whether the agent may use a connector in a workspace. */
export function isConnectorConnected(connector: AppConnector, workspaceId = activeWorkspaceId()): boolean {
  if (connector.tier === "zero_config") return true;
  const stack = projectHub.getActiveProject()?.companyStack?.connectedApiProviders ?? [];
  if (connector.officialProviderId && stack.includes(connector.officialProviderId)) return true;
  return readSwitches(connectionsKey(normalizeWorkspaceId(workspaceId)))?.[connector.id] ?? false;
}

/** A service that the agent asks directly counts as connected only once it has answered with the key. */
export async function connectAppConnector(connector: AppConnector, key: string, workspace = activeWorkspaceId()): Promise<{ ok: boolean; message: string }> {
  const workspaceId = normalizeWorkspaceId(workspace);
  const { id, name, icon, docsUrl, category, tier, officialProviderId, defaultTools } = connector;
  const secret = key.trim() === noKeyMarker ? "" : key.trim();
  const trial = officialProviderId && (await tryKey(officialProviderId, secret, workspaceId));
  if (trial && trial.kind === "refused") return { ok: false, message: secret ? `${name} doesn't accept this key. Nothing was saved.` : `${name} wants a key. Paste one to connect it.` };
  if (officialProviderId && secret) {
    const saved = await saveOfficialApiKey(workspaceId, officialProviderId, secret);
    if (!saved.ok) return saved;
  } else if (secret) {
    await credentialVault().vaultSave({
      id: credentialIdOf(workspaceId, id), siteName: `App Connector — ${name} (${workspaceId})`, url: docsUrl, username: workspaceId, password: secret,
      entryType: "api_key", companyName: companyOfWorkspace(workspaceId),
    }).catch(() => []);
  }
  writeSwitches(connectionsKey(workspaceId), { ...readSwitches(connectionsKey(workspaceId)), [id]: true });
  void askGateway("/v1/connectors/sync", {
    body: { workspaceId, connectorId: id, connectorName: name, category, tier, connected: true, scopes: getConnectorScopes(connector, workspaceId) },
  });
  const shown = trial && (trial.kind === "works" ? trial.shows && ` It shows ${trial.shows}.` : trial.reason && ` It couldn't be tried: ${trial.reason}`);
  return { ok: true, message: `Connected ${name} (${icon}) to workspace "${workspaceId}" and injected [${defaultTools.join(", ")}] into active bot tools.${shown ?? ""}` };
}

/** Its key goes as well. */
export async function disconnectAppConnector({ id, officialProviderId }: AppConnector, workspace: string): Promise<void> {
  const workspaceId = normalizeWorkspaceId(workspace);
  const { [id]: _, ...others } = readSwitches(connectionsKey(workspaceId)) ?? {};
  writeSwitches(connectionsKey(workspaceId), others);
  if (officialProviderId) await removeOfficialApiKey(workspaceId, officialProviderId);
  else await credentialVault().vaultDelete({ id: credentialIdOf(workspaceId, id) }).catch(() => []);
}

export function getConnectorScopes({ id, scopes }: AppConnector, workspaceId = activeWorkspaceId()): Switches {
  const usual = scopes.map((scope) => [scope.id, !scope.lockedHumanApproval && scope.defaultEnabled] as const);
  return readSwitches(scopesKey(normalizeWorkspaceId(workspaceId), id)) ?? Object.fromEntries(usual);
}

export function setConnectorScope(connector: AppConnector, scopeId: string, isEnabled: boolean, workspaceId: string): Switches {
  const isLocked = connector.scopes.some(({ id, lockedHumanApproval }) => id === scopeId && lockedHumanApproval);
  const next = { ...getConnectorScopes(connector, workspaceId), [scopeId]: isEnabled && !isLocked };
  writeSwitches(scopesKey(normalizeWorkspaceId(workspaceId), connector.id), next);
  return next;
}

function readSwitches(key: string): Switches | null {
  try {
    return switchesSchema.safeParse(JSON.parse(keyValueStore.read(key) ?? "null")).data ?? null;
  } catch {
    return null;
  }
}

function writeSwitches(key: string, switches: Switches): void {
  keyValueStore.write(key, JSON.stringify(switches));
}
