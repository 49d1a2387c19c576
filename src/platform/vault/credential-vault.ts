import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { getShellBridge } from "../shell/shell-bridge.ts";
import { onBroadcast, sendBroadcast } from "../windows/broadcast.ts";
import { onPageVaultChange, pageVault, type CredentialVault } from "./page-vault.ts";

/** The host's vault, or the page's own where there is no host. */
export function credentialVault(): CredentialVault {
  const { vaultSave, vaultDelete, vaultList, vaultGetCredentials } = getShellBridge() ?? {};
  if (!vaultSave || !vaultDelete || !vaultList || !vaultGetCredentials) return pageVault;
  const tellWindows = (entries: VaultEntry[]) => {
    tellOfVaultChange();
    return entries;
  };
  return {
    vaultSave: async (entry) => tellWindows(await vaultSave(entry)),
    vaultDelete: async (request) => tellWindows(await vaultDelete(request)),
    vaultList,
    vaultGetCredentials,
  };
}

/** After the host has changed the vault by itself. */
export function tellOfVaultChange(): void {
  sendBroadcast("daravor_vault", "changed");
}

/** Tells of what any window has saved. */
export function onVaultChange(listener: () => void): () => void {
  const stops = [onPageVaultChange(listener), onBroadcast("daravor_vault", listener, listener)];
  return () => stops.forEach((stop) => stop());
}
