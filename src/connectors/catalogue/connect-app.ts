/*
 * Connects an app to a workspace and disconnects it again, keeping the stored key and the
 * connection switch in step. Connecting runs in a fixed order: try the key, refuse or go on, save
 * the key, turn the switch on, then tell the gateway. A key for an official provider goes through
 * saveOfficialApiKey, any other straight into the vault, and disconnecting follows the same split.
 * The workspace id is normalized first, because keys and switches are both stored under it.
 */
import { credentialIdOf, normalizeWorkspaceId } from "#common/connectors/credential-id.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { keyInLine } from "#common/vault/key-in-line.ts";
import { credentialVault } from "#platform/vault/credential-vault.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { forgetKey, hasSchemaApiCredential, removeOfficialApiKey, saveOfficialApiKey } from "../official-api/credentials.ts";
import { tryKey, type KeyTrial } from "../official-api/try-key.ts";
import { allWorkspaces, companyOfWorkspace, workspaceOnScreen } from "../official-api/workspace.ts";
import { getConnectorScopes, setConnected } from "./connections.ts";
import { buildConnectorCatalog } from "./connector-catalog.ts";
import type { AppConnector } from "./connector-types.ts";

/** Stands where a key would, and is none. */
export const noKeyMarker = "auto_generated_active";

export interface Connection {
  ok: boolean;
  message: string;
  /** What the service has told with the key. */
  found?: string;
}

/** A service that the agent asks directly counts as connected only once it has answered with the key. */
export async function connectAppConnector(connector: AppConnector, key: string, workspace = workspaceOnScreen()): Promise<Connection> {
  const workspaceId = normalizeWorkspaceId(workspace);
  const { id, name, icon, docsUrl, category, tier, officialProviderId, defaultTools, keyUse } = connector;
  // The marker becomes an empty string here, so it is neither tried nor saved as a key.
  const pasted = key.trim() === noKeyMarker ? "" : keyInLine(key).trim();
  // Of the others, a key is kept for the owner's own use.
  const trial: KeyTrial = officialProviderId || keyUse ? await tryKey(officialProviderId ?? id, pasted, workspaceId) : { kind: "untested", reason: "" };
  // The trial may hand back another key in place of the pasted one; from here on, that is the one
  // saved.
  const secret = trial.newKey ?? pasted;
  // This has to come before the general refusal below, which would replace the trial's own reason
  // with a fixed sentence.
  if (trial.kind === "refused" && trial.isIncomplete) return { ok: false, message: trial.reason };
  // A function, so that the stored credential is looked up only when the conditions before it
  // hold.
  const hasNoKey = async () => tier === "flagship" && !secret && !(await hasSchemaApiCredential({ workspaceId, providerId: officialProviderId ?? id }));
  // A flagship app with an empty key and an untested trial passes only if the workspace already
  // holds a credential for it; otherwise the answer is that it wants a key.
  if (trial.kind === "refused" || (officialProviderId && trial.kind === "untested" && (await hasNoKey()))) return { ok: false, message: secret ? `${name} doesn't accept this key. Nothing was saved.` : `${name} wants a key. Paste one to connect it.` };
  if (officialProviderId && secret) {
    const saved = await saveOfficialApiKey(workspaceId, officialProviderId, secret);
    if (!saved.ok) return saved;
  } else if (secret) {
    // Success becomes "" and a failure its reason, so the vault's error ends up in the message
    // instead of being thrown.
    const lost = await credentialVault().vaultSave({
      id: credentialIdOf(workspaceId, id), siteName: `App Connector — ${name} (${workspaceId})`, url: docsUrl, username: workspaceId, password: secret,
      entryType: "api_key", companyName: companyOfWorkspace(workspaceId),
    }).then(() => "", reasonOf);
    if (lost) return { ok: false, message: `The key couldn't be saved: ${lost}` };
  }
  // Reached only after the key, if there is one, has been saved: a failed save leaves the switch
  // as it was.
  setConnected(connector, true, workspaceId);
  // Not awaited, so the result doesn't depend on the gateway's answer.
  void askGateway("/v1/connectors/sync", {
    body: { workspaceId, connectorId: id, connectorName: name, category, tier, connected: true, scopes: getConnectorScopes(connector, workspaceId) },
  });
  const found = (officialProviderId || trial.kind === "works" || trial.reason) && (trial.kind === "works" ? `${name} is connected.${trial.shows && ` It shows ${trial.shows}.`}` : trial.reason && `${secret ? "The key is saved, but" : name} couldn't be tried: ${trial.reason}`);
  // found is left out rather than set to "", since generateCustomConnector falls back to its own
  // sentence with ?? only when it is undefined.
  return { ok: true, message: `Connected ${name} (${icon}) to workspace "${workspaceId}" and injected [${defaultTools.join(", ")}] into active bot tools.`, ...(found && { found }) };
}

/** Its key goes as well. */
export async function disconnectAppConnector(connector: AppConnector, workspace: string): Promise<void> {
  const { id, officialProviderId } = connector;
  const workspaceId = normalizeWorkspaceId(workspace);
  // The key goes first: if its removal throws, the app still counts as connected.
  await (officialProviderId ? removeOfficialApiKey(workspaceId, officialProviderId) : forgetKey(credentialIdOf(workspaceId, id)));
  setConnected(connector, false, workspaceId);
}

/** Who deletes a service's key in the vault ends its connection as well: the service is asked nothing any more. */
export async function disconnectWithKey(credentialId: string): Promise<void> {
  const catalog = buildConnectorCatalog();
  for (const workspaceId of allWorkspaces()) {
    // A credential id joins workspace and provider, so it is rebuilt for each workspace and
    // compared. Apps without an official provider are passed over.
    const connector = catalog.find(({ officialProviderId }) => officialProviderId && credentialIdOf(workspaceId, officialProviderId) === credentialId);
    if (connector) await disconnectAppConnector(connector, workspaceId);
  }
}
