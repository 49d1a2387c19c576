/*
 * Offers the audit log and the recovery kit as operations. Export reads the vault's content and
 * key and packs both under a passphrase; import opens such a kit and hands its content to the
 * vault. Both note their success in the audit log, with a count and no secret, and turn errors
 * into an answer with a reason.
 */
import type { RecoveryOperations } from "#common/operations/recovery-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { fingerprintOf, makeRecoveryKit, openRecoveryKit, usualCost } from "../vault/recovery-kit.ts";
import { countSecrets } from "../vault/vault-content.ts";
import type { Vault } from "../vault/vault-family.ts";
import type { AuditChain } from "./audit-chain.ts";

/** What the owner can prove later, and how he gets everything back. */
export function recoveryFamily(vault: Vault, audit: AuditChain, kitCost = usualCost): OperationFamily {
  const note = (companyEntityId: string, action: string, count: number) =>
    audit.note({
      companyEntityId, category: "recovery", action, target: "vault", outcome: "done", actor: "owner", summary: count === 1 ? "1 password or key" : `${count} passwords and keys`,
    });

  const operations: RecoveryOperations = {
    // Uses append and not note, so that a failure to store reaches the caller.
    appendAuditEvents: (events) => audit.append(events),
    verifyAuditChain: (company) => audit.verify(company),
    readAuditEvents: async ({ companyEntityId, limit }) => ({ entries: await audit.read(companyEntityId, limit) }),

    async exportRecoveryBundle({ passphrase, companyEntityId }) {
      try {
        const content = await vault.readContent();
        const key = await vault.getKey();
        const bundleJson = await makeRecoveryKit(content, key, passphrase, kitCost);
        const includedVaultRecords = countSecrets(content);
        // Noted only once the kit exists. An error while noting is caught in the audit chain and
        // can't turn this success into a failure.
        note(companyEntityId, "export_recovery_kit", includedVaultRecords);
        return { ok: true, bundleJson, keyFingerprint: fingerprintOf(key), includedVaultRecords };
      } catch (error) {
        return { ok: false, error: reasonOf(error) };
      }
    },

    async importRecoveryBundle({ bundleJson, passphrase, companyEntityId }) {
      try {
        // Opening comes before the vault is touched, so a wrong passphrase or a cut-off file
        // changes nothing there.
        const { content, keyFingerprint } = await openRecoveryKit(bundleJson, passphrase);
        await vault.takeContent(content);
        // Counts what the kit holds, not what was new to this vault: restoring the same kit twice
        // gives the same number.
        const restoredVaultRecordsCount = countSecrets(content);
        note(companyEntityId, "import_recovery_kit", restoredVaultRecordsCount);
        return { ok: true, keyFingerprint, restoredVaultRecordsCount };
      } catch (error) {
        return { ok: false, error: reasonOf(error) };
      }
    },
  };
  // All windows share one object, which keeps no state of its own.
  return () => operations;
}
