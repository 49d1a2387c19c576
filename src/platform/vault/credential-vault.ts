import type { VaultOperations } from "#common/operations/vault-operations.ts";
import { getShellBridge } from "../shell/shell-bridge.ts";
import { onBroadcast, sendBroadcast } from "../windows/broadcast.ts";
import { onPageVaultChange, pageVault } from "./page-vault.ts";

/** The host's vault, or the page's own where there is no host. */
export function credentialVault(): Pick<VaultOperations, "vaultSave" | "vaultList" | "vaultGetCredentials"> {
  const { vaultSave, vaultList, vaultGetCredentials } = getShellBridge() ?? {};
  if (!vaultSave || !vaultList || !vaultGetCredentials) return pageVault;
  return {
    async vaultSave(entry) {
      const entries = await vaultSave(entry);
      sendBroadcast("daravor_vault", "changed");
      return entries;
    },
    vaultList,
    vaultGetCredentials,
  };
}

/** Tells of what any window has saved. */
export function onVaultChange(listener: () => void): () => void {
  const stops = [onPageVaultChange(listener), onBroadcast("daravor_vault", listener)];
  return () => stops.forEach((stop) => stop());
}
