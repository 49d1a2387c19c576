// Not built yet.
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { VaultFields, VaultMethods } from "./vault-contract.ts";

export function createVaultFields(): VaultFields {
  return { vaultEntries: [], recentCapturedApiKeyHandles: [] };
}

export function makeVaultMethods(agent: DockedBrowserAgent): VaultMethods {
  return {
    loadVaultEntries: async () => {},
    saveVaultEntry: async () => agent.vaultEntries,
    revealVaultSecret: async () => null,
    findMatchingVaultAccountMetadataForUrl: () => null,
    findVaultApiKey: async () => null,
    saveVaultApiKey: async () => {},
    getCompanyScopedVaultEntries: () => [],
    recordCapturedApiKeyHandle: () => {},
    getSessionKeyProofSummary: () => ({ recentCapturedCount: 0, verifiedWriteCount: 0, saveCount: 0 }),
  };
}
