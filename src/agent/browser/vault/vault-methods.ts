/*
 * Joins the agent to the credential vault: it holds the list of entries, looks up secrets for the
 * active company and notes captured keys in the task memory. Loading, saving and deleting all end
 * in takeOver, which swaps the whole list, clears accounts that tabs wait for in vain, and then
 * emits. Lookups start from requestFor, so the project's identity lock scopes them. The company's
 * own view filters the list loaded last and is empty until a first load; followVault keeps that
 * list current.
 */
import { isCredentialId } from "#common/connectors/credential-id.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import type { CredentialRequest, VaultEntry } from "#common/operations/vault-operations.ts";
import { mayUseEntry } from "#common/vault/entry-choice.ts";
import { credentialVault, onVaultChange } from "#platform/vault/credential-vault.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { normalizeAccountEmail } from "../accounts/account-email.ts";
import type { WritableAgent } from "../core/contract.ts";
import { isSignInRefused } from "../sign-in/refused-sign-ins.ts";
import { companysFirst, findPageAccount } from "./page-account.ts";
import { typeVaultValue } from "./type-vault-value.ts";
import type { VaultFields, VaultMethods } from "./vault-contract.ts";

const telnyxPortal = "https://portal.telnyx.com";

export function createVaultFields(): VaultFields {
  return { vaultEntries: [] };
}

export function makeVaultMethods(agent: WritableAgent<VaultFields>): VaultMethods {
  return {
    async loadVaultEntries() {
      // A failed load gives null and leaves the last list standing, while an empty list is truthy
      // and does replace it.
      const entries = await credentialVault().vaultList().catch(() => null);
      if (entries) takeOver(entries);
    },

    async saveVaultEntry(entry) {
      // Copied with a blank behind it, a key would be refused wherever a program reads it.
      takeOver(await credentialVault().vaultSave({ ...entry, ...(entry.password && { password: entry.password.trim() }) }));
      return agent.vaultEntries;
    },

    async deleteVaultEntry(id) {
      // A delete that fails rejects here, so the list stays as it was and the connector below is
      // not cut off.
      takeOver(await credentialVault().vaultDelete({ id }));
      if (isCredentialId(id)) await (await import("#connectors/catalogue/connect-app.ts")).disconnectWithKey(id);
    },

    // `blindOnly` comes last in the spread, so nothing handed in through `more` can switch it off.
    findVaultEntry: (query, more) => credentialVault().vaultGetCredentials({ ...requestFor(query), ...more, blindOnly: true }),

    typeVaultValue: (entry, field, signal) => typeVaultValue(agent, entry, field, signal),

    revealVaultSecret: (query, liveUrl) => reveal({ ...requestFor(query), ...(liveUrl !== undefined && { liveWebviewUrl: liveUrl }) }),

    findVaultApiKey(query, companyName) {
      const request = requestFor(query);
      // An empty company name falls back to the active one just as a missing one does.
      return reveal({
        ...request,
        activeCompanyName: companyName || request.activeCompanyName,
        excludeEntryTypes: ["login"],
        preferNonLogin: true,
      });
    },

    async saveVaultApiKey(siteName, companyName, key, notes) {
      await agent.saveVaultEntry({
        siteName, url: telnyxPortal, username: companyName, companyName, password: key, notes, entryType: "api_key",
      });
    },

    findMatchingVaultAccountMetadataForUrl(url) {
      if (!extractRegistrableDomain(url) || isSignInRefused(agent, url)) return null;
      const found = findPageAccount(agent.getCompanyScopedVaultEntries(), url);
      return found ? { siteName: found.siteName, username: found.username.trim(), companyName: found.companyName ?? "" } : null;
    },

    getCompanyScopedVaultEntries() {
      const lock = agent.getActiveProjectIdentityLock();
      return companysFirst(agent.vaultEntries.filter((entry) => mayUseEntry(entry, lock.companyEntityId)), lock);
    },

    recordCapturedApiKeyHandle(handle) {
      // A new array takes the old one's place, so whoever still holds the earlier one does not see
      // it grow.
      agent.taskMemory.recentCapturedApiKeyHandles = [...agent.taskMemory.recentCapturedApiKeyHandles, handle];
    },

    getSessionKeyProofSummary: () => ({
      recentCapturedCount: agent.taskMemory.recentCapturedApiKeyHandles.length,
      verifiedWriteCount: agent.taskMemory.keyFormWriteReceipts.length,
      saveCount: agent.taskMemory.keyFormSaveReceipts.length,
    }),
  };

  /** A page that was opened for an account waits for it no longer once the owner has given its sign-in another user name, or deleted it. */
  function takeOver(entries: readonly VaultEntry[]): void {
    // Kept before the swap, because only the difference between the two lists shows that an
    // account has gone.
    const before = agent.vaultEntries;
    agent.vaultEntries = entries;
    for (const { id, url, expectedAccount } of agent.tabs) {
      const isSaved = (entry: VaultEntry) => hasSameAccounts(entry.url, url) && normalizeAccountEmail(entry.username) === expectedAccount;
      if (expectedAccount && before.some(isSaved) && !entries.some(isSaved)) agent.updateTabAccountMetadata(id, { expectedAccount: "" });
    }
    // Comes after the tabs, so that listeners told here meet the new list and the cleared tabs
    // together.
    agent.emit();
  }

  function requestFor(query: string) {
    const { projectName, companyName, companyEntityId } = agent.getActiveProjectIdentityLock();
    return { query, activeProjectName: projectName, activeCompanyName: companyName, activeCompanyEntityId: companyEntityId };
  }

  async function reveal(request: CredentialRequest): Promise<string | null> {
    const found = await credentialVault().vaultGetCredentials(request).catch(() => null);
    // A failed lookup, no entry and an empty password all come out as null.
    return found?.password || null;
  }
}

/** Loads the list, and again with every change of the vault or the project. Gives back what ends that. */
export function followVault(agent: WritableAgent<VaultFields>): () => void {
  let projectId = projectHub.getActiveProject()?.id;
  void agent.loadVaultEntries();
  const stops = [
    onVaultChange(() => void agent.loadVaultEntries()),
    projectHub.subscribe(() => {
      const activeId = projectHub.getActiveProject()?.id;
      // The hub also reports changes that leave the active project the same, and those need no new
      // load.
      if (activeId === projectId) return;
      projectId = activeId;
      void agent.loadVaultEntries();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}
