import type { CredentialRequest, VaultOperations } from "../operations/vault-operations.ts";
import { credentialIdOf } from "./credential-id.ts";

/** The vault answers for one company at a time. A service's key is found by its id alone, and nothing else passes for it. */
export async function findSavedKey(
  vault: Pick<VaultOperations, "vaultList" | "vaultGetCredentials">, workspaceId: string, providerId: string, more: Partial<CredentialRequest> = {},
): ReturnType<VaultOperations["vaultGetCredentials"]> {
  const id = credentialIdOf(workspaceId, providerId);
  const entry = (await vault.vaultList()).find((saved) => saved.id === id);
  return entry ? vault.vaultGetCredentials({ ...more, query: id, activeCompanyName: entry.companyName }) : null;
}
