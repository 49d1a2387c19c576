import { isCredentialId } from "#common/connectors/credential-id.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import type { CredentialRequest } from "#common/operations/vault-operations.ts";
import { mayUseEntry } from "#common/vault/entry-choice.ts";
import { credentialVault, onVaultChange } from "#platform/vault/credential-vault.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { WritableAgent } from "../core/contract.ts";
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
      const entries = await credentialVault().vaultList().catch(() => null);
      if (!entries) return;
      agent.vaultEntries = entries;
      agent.emit();
    },

    async saveVaultEntry(entry) {
      agent.vaultEntries = await credentialVault().vaultSave(entry);
      // The site has refused another one.
      if (entry.password && entry.url) agent.failedLoginAttemptsByDomain.delete(extractRegistrableDomain(entry.url));
      agent.emit();
      return agent.vaultEntries;
    },

    async deleteVaultEntry(id) {
      agent.vaultEntries = await credentialVault().vaultDelete({ id });
      if (isCredentialId(id)) await (await import("#connectors/catalogue/connect-app.ts")).disconnectWithKey(id);
      agent.emit();
    },

    findVaultEntry: (query, more) => credentialVault().vaultGetCredentials({ ...requestFor(query), ...more, blindOnly: true }),

    typeVaultValue: (entry, field, signal) => typeVaultValue(agent, entry, field, signal),

    revealVaultSecret: (query, liveUrl) => reveal({ ...requestFor(query), ...(liveUrl !== undefined && { liveWebviewUrl: liveUrl }) }),

    findVaultApiKey(query, companyName) {
      const request = requestFor(query);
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
      const domain = extractRegistrableDomain(url);
      if (!domain || agent.failedLoginAttemptsByDomain.get(domain)) return null;
      const found = findPageAccount(agent.getCompanyScopedVaultEntries(), url);
      return found ? { siteName: found.siteName, username: found.username.trim(), companyName: found.companyName ?? "" } : null;
    },

    getCompanyScopedVaultEntries() {
      const lock = agent.getActiveProjectIdentityLock();
      return companysFirst(agent.vaultEntries.filter((entry) => mayUseEntry(entry, lock.companyEntityId)), lock);
    },

    recordCapturedApiKeyHandle(handle) {
      agent.taskMemory.recentCapturedApiKeyHandles = [...agent.taskMemory.recentCapturedApiKeyHandles, handle];
    },

    getSessionKeyProofSummary: () => ({
      recentCapturedCount: agent.taskMemory.recentCapturedApiKeyHandles.length,
      verifiedWriteCount: agent.taskMemory.keyFormWriteReceipts.length,
      saveCount: agent.taskMemory.keyFormSaveReceipts.length,
    }),
  };

  function requestFor(query: string) {
    const { projectName, companyName, companyEntityId } = agent.getActiveProjectIdentityLock();
    return { query, activeProjectName: projectName, activeCompanyName: companyName, activeCompanyEntityId: companyEntityId };
  }

  async function reveal(request: CredentialRequest): Promise<string | null> {
    const found = await credentialVault().vaultGetCredentials(request).catch(() => null);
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
      if (activeId === projectId) return;
      projectId = activeId;
      void agent.loadVaultEntries();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}
