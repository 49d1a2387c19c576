import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, it } from "vitest";
import type { RecoveryOperations } from "#common/operations/recovery-operations.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import { openDatabase } from "../data/database.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { openVault } from "../vault/vault-family.ts";
import { AuditChain } from "./audit-chain.ts";
import { recoveryFamily } from "./recovery-family.ts";

const folders: string[] = [];
afterEach(() => folders.splice(0).forEach((folder) => rmSync(folder, { recursive: true, force: true })));

/** A computer whose system keeps no keys: the vault's own stands in a file. */
function startComputer(path = mkdtempSync(join(tmpdir(), "recovery-")), database = openDatabase(":memory:").database) {
  folders.push(path);
  const noKeyStore = { read: async () => null, write: () => Promise.reject(new Error("none")) };
  const vault = openVault({ path, database }, { keyStore: noKeyStore });
  const audit = new AuditChain(database, vault.getKey);
  const recovery = recoveryFamily(vault, audit)({} as PageWindow) as RecoveryOperations;
  return { path, database, audit, recovery, vault: vault.family() as VaultOperations };
}

const passphrase = "green tea at four";
const companyEntityId = "tea";

it("brings the vault back on another computer, and after its key was lost", async () => {
  const old = startComputer();
  await old.vault.vaultSave({ id: "shop", siteName: "Shop", url: "https://shop.test", password: "sesame" });
  await old.vault.vaultSaveSettingsSecrets({ "providers.openai.apiKey": "sk-1" });
  const { bundleJson = "", includedVaultRecords } = await old.recovery.exportRecoveryBundle({ passphrase, companyEntityId });
  expect(includedVaultRecords).toBe(1);
  expect(bundleJson).not.toMatch(/sesame|sk-1/);
  await old.vault.vaultSave({ id: "late", siteName: "Late", url: "https://late.test", password: "after the kit" });

  expect(await old.recovery.importRecoveryBundle({ bundleJson, passphrase: "wrong passphrase", companyEntityId })).toEqual({ ok: false, error: "Invalid passphrase" });
  rmSync(join(old.path, "vault.key"));
  for (const computer of [startComputer(), startComputer(old.path, old.database)]) {
    expect(await computer.recovery.importRecoveryBundle({ bundleJson: bundleJson.slice(0, 200), passphrase, companyEntityId })).toMatchObject({ ok: false });
    expect(await computer.recovery.importRecoveryBundle({ bundleJson, passphrase, companyEntityId })).toMatchObject({ ok: true, restoredVaultRecordsCount: 1 });
    expect((await computer.vault.vaultGetCredentials({ query: "shop" }))?.password).toBe("sesame");
    expect(await computer.vault.vaultLoadSettingsSecrets()).toEqual({ "providers.openai.apiKey": "sk-1" });
  }
  expect((await startComputer(old.path, old.database).vault.vaultGetCredentials({ query: "late" }))?.password).toBe("after the kit");
});

it("finds a changed row, a missing one, and a chain that was made anew", async () => {
  const { audit, database } = startComputer();
  const event = (action: string) => ({ companyEntityId, category: "api_call", action, target: "stripe", outcome: "done", actor: "agent" });
  await audit.append([event("one"), event("two"), event("three")]);
  expect(await audit.verify(companyEntityId)).toMatchObject({ valid: true, totalEntries: 3 });
  expect(audit.read(companyEntityId, 2).map(({ action }) => action)).toEqual(["two", "three"]);
  const spoil = async (sql: string) => {
    database.exec("SAVEPOINT spoiled");
    database.exec(sql);
    const { valid } = await audit.verify(companyEntityId);
    database.exec("ROLLBACK TO spoiled; RELEASE spoiled");
    return valid;
  };
  expect(await spoil("UPDATE audit_events SET event = replace(event, 'two', 'ten') WHERE number = 2")).toBe(false);
  expect(await spoil("DELETE FROM audit_events WHERE number = 3")).toBe(false);
  expect(await spoil("DELETE FROM audit_events")).toBe(false);
  expect(await spoil("UPDATE audit_heads SET seal = hash")).toBe(false);
});
