/*
 * Saves, finds and removes the keys of outside services, one for each workspace and provider. A
 * key goes into the vault, or into memory where saving fails and the host has no vault of its own.
 * Reading tries the vault, then memory, then the older storage, and saves what it finds there
 * anew. Saving and removing also keep the project's list of connected providers in step.
 */
import { credentialIdOf, normalizeWorkspaceId } from "#common/connectors/credential-id.ts";
import { findSavedKey } from "#common/connectors/saved-key.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { credentialVault } from "#platform/vault/credential-vault.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { CompanyStackConfig } from "#projects/hub/routing/company-stack.ts";
import { companyOfWorkspace, projectOfWorkspace } from "./workspace.ts";

/** What belongs to a key beside it. */
export type CredentialExtras = Readonly<Record<string, string>> & Pick<CompanyStackConfig, "shopifyShopDomain" | "homeAssistantBaseUrl">;
/**
 * `ok` is also true for a key that is only held in memory; the message tells the difference.
 */
export type SavedKey = { ok: boolean; message: string };

/**
 * Followed by the credential id. Nothing is written under it here, only read and removed; with
 * another prefix, older keys would no longer be found.
 */
const olderKey = "daravor_dpapi_fallback_";

/** Where the page has no lasting place for secrets. */
const heldKeys = new Map<string, string>();

export async function saveOfficialApiKey(workspace: string, providerId: string, key: string, extras: CredentialExtras = {}): Promise<SavedKey> {
  const workspaceId = normalizeWorkspaceId(workspace);
  const password = key.trim();
  if (!password) return { ok: false, message: "API key or token cannot be empty." };
  const project = projectOfWorkspace(workspaceId);
  const id = credentialIdOf(workspaceId, providerId);
  // A failure comes back as a value, since what it means depends on the host: an error for the
  // owner, or a key held in memory.
  const stored = await keepKey({
    id, siteName: `Official API — ${providerId} (${workspaceId})`, url: addressOf(providerId), username: workspaceId, password, entryType: "api_key",
    companyName: companyOfWorkspace(workspaceId), notes: JSON.stringify(extras),
  });
  // The host asks the services, and would find no key.
  if (!stored.ok && getShellBridge()?.vaultSave) return { ok: false, message: `The key couldn't be saved: ${stored.error}` };
  if (!stored.ok) heldKeys.set(id, password);
  // Comes after the key is kept, so that a failed save doesn't list the provider as connected.
  if (project) {
    const { shopifyShopDomain, homeAssistantBaseUrl } = extras;
    // The set keeps a provider once when its key is saved again. Extras that are empty stay out of
    // the update.
    const connected = project.companyStack?.connectedApiProviders ?? [];
    await projectHub.updateCompanyStackConfig(project.id, {
      connectedApiProviders: [...new Set([...connected, providerId])],
      ...(shopifyShopDomain && { shopifyShopDomain }), ...(homeAssistantBaseUrl && { homeAssistantBaseUrl }),
    });
  }
  return stored.ok
    ? { ok: true, message: `Saved ${providerId.toUpperCase()} credential into the vault for workspace "${workspaceId}".` }
    : { ok: true, message: `This browser has no vault, so the ${providerId.toUpperCase()} credential holds until the studio closes.` };
}

export async function getOfficialApiKey(workspace: string, providerId: string): Promise<string | null> {
  const id = credentialIdOf(workspace, providerId);
  // A vault that fails counts as one without the key, so the other places still get their turn. So
  // does a blank password, because of `||`.
  const entry = await findSavedKey(credentialVault(), workspace, providerId).catch(() => null);
  const known = entry?.password?.trim() || heldKeys.get(id);
  if (known) return known;
  // Saving reports `ok` for a key held only in memory too. That is why `heldKeys` is asked before
  // the older copy is removed: it would otherwise be lost when the studio closes.
  const older = keyValueStore.read(olderKey + id)?.trim();
  if (!older) return null;
  // It doesn't stay in the clear.
  if ((await saveOfficialApiKey(workspace, providerId, older)).ok && !heldKeys.has(id)) keyValueStore.remove(olderKey + id);
  // Returned even where saving failed; the older copy then stays, and the next reading tries
  // again.
  return older;
}

export async function hasSchemaApiCredential(request: { workspaceId: string; providerId: string }): Promise<boolean> {
  // Without a host, or where its check fails, the answer comes from getOfficialApiKey.
  const { vaultHasApiCredential } = getShellBridge() ?? {};
  if ((await vaultHasApiCredential?.(request).catch(() => null))?.hasCredential) return true;
  // Reading an older one moves it to where the host finds it.
  return (await getOfficialApiKey(request.workspaceId, request.providerId)) !== null;
}

/** Throws where the key stays in the vault. A browser without one has none to forget. */
export async function forgetKey(id: string): Promise<void> {
  // Only a host that can delete has its error passed on.
  await credentialVault().vaultDelete({ id }).catch((error: unknown) => {
    if (getShellBridge()?.vaultDelete) throw error;
  });
}

/** The key is gone for good, and the service counts as disconnected. */
export async function removeOfficialApiKey(workspace: string, providerId: string): Promise<void> {
  const id = credentialIdOf(workspace, providerId);
  // First, because it can throw: the other copies and the list of connected providers then stay as
  // they were. All three places must be emptied, or getOfficialApiKey would find the key again.
  await forgetKey(id);
  heldKeys.delete(id);
  keyValueStore.remove(olderKey + id);
  const project = projectOfWorkspace(workspace);
  const connected = project?.companyStack?.connectedApiProviders;
  if (project && connected?.includes(providerId)) await projectHub.updateCompanyStackConfig(project.id, { connectedApiProviders: connected.filter((known) => known !== providerId) });
}

/** Keys go only to where the service's calls go: the vault compares with this. */
function addressOf(providerId: string): string {
  // The first call's base address wins, then the service's domain. An unknown provider gets a name
  // under `.invalid`, which is reserved and belongs to no host.
  const schema = listAddonSchemas().find(({ addon_id: id }) => id === providerId);
  return schema?.endpointsJson[0]?.baseUrl ?? (schema?.domain ? `https://${schema.domain}` : `https://${providerId.replaceAll("_", "-")}.invalid`);
}

/**
 * Turns a rejected save into an Outcome, so that the caller can still choose what to do.
 */
async function keepKey(entry: Parameters<ReturnType<typeof credentialVault>["vaultSave"]>[0]): Promise<Outcome> {
  try {
    await credentialVault().vaultSave(entry);
    return { ok: true };
  } catch (error) {
    return { ok: false, error: reasonOf(error) };
  }
}
