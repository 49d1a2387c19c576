/*
 * Tests the recovery kit and the audit chain together on real vaults, each with a temporary folder
 * and a database in memory. A "computer" bundles a vault, its audit chain and the operations on
 * them; restarting it builds new objects over the same folder and database, so only what was
 * stored survives. The tests restore kits elsewhere, spoil key files and tamper with rows, then
 * check both the answers and what is left in the vault.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, it } from "vitest";
import type { RecoveryOperations } from "#common/operations/recovery-operations.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import { openDatabase } from "../data/database.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { openVault } from "../vault/vault-family.ts";
import { sealedPackageFamily } from "../bots/sealed-packages.ts";
import { AuditChain } from "./audit-chain.ts";
import { recoveryFamily } from "./recovery-family.ts";

const folders: string[] = [];
// splice(0) empties the list for the next test. A restarted computer lists its folder twice, and
// force lets the second removal pass.
afterEach(() => folders.splice(0).forEach((folder) => rmSync(folder, { recursive: true, force: true })));

/**
 * Both directions fail, which leaves the key file as the place for the vault's key.
 */
const noKeyStore = { read: () => Promise.reject(new Error("locked")), write: () => Promise.reject(new Error("locked")) };

/** A computer whose system keeps no keys: the vault's own stands in a file. */
function startComputer(path = mkdtempSync(join(tmpdir(), "recovery-")), database = openDatabase(":memory:").database) {
  folders.push(path);
  // The callback names audit before it exists. That works as long as nothing is noted until the
  // next line has run.
  const vault = openVault({ path, database }, { keyStore: noKeyStore, note: (event) => audit.note(event) });
  const audit: AuditChain = new AuditChain(database, vault.getKey);
  // 1024 takes the place of the usual cost of a kit.
  const recovery = recoveryFamily(vault, audit, 2 ** 10)({} as PageWindow) as RecoveryOperations;
  const operations = vault.family() as VaultOperations;
  // The folder and the database stay, while whatever the old objects held in memory is left
  // behind.
  const restart = () => startComputer(path, database);
  // Asks a restarted computer, so the answer comes from what was stored and not from a vault that
  // still has its key in memory.
  const password = async (query: string) => (await restart().vault.vaultGetCredentials({ query }))?.password;
  const restore = (bundleJson: string, given = passphrase) => recovery.importRecoveryBundle({ bundleJson, passphrase: given, companyEntityId });
  const makeKit = async () => (await recovery.exportRecoveryBundle({ passphrase, companyEntityId })).bundleJson ?? "";
  return { path, keyFile: join(path, "vault.key"), database, audit, recovery, vault: operations, bots: sealedPackageFamily(operations)(), restart, password, restore, makeKit };
}
type Computer = ReturnType<typeof startComputer>;

/** Together with its copy. */
function spoilKey({ keyFile }: Pick<Computer, "keyFile">, text: string | null): void {
  // rmSync runs without force here, so both files must exist by the time a key is removed.
  for (const file of [keyFile, `${keyFile}.last-good`]) {
    if (text === null) rmSync(file);
    else writeFileSync(file, text);
  }
}

const passphrase = "green tea at four";
const companyEntityId = "tea";
const login = (id: string, password: string) => ({ id, siteName: id, url: `https://${id}.test`, username: "ana", password });

/**
 * Stores one login and one provider key, which is why restoring its kit reports 2 records. The
 * sealed bot is kept outside the vault, as a text that needs the old key.
 */
async function startOldComputer() {
  const old = startComputer();
  await old.vault.vaultSave(login("shop", "sesame"));
  await old.vault.vaultSaveSettingsSecrets({ "providers.openai.apiKey": "sk-1" });
  const { sealed = "" } = (await old.bots.nativeSealDaravor({ plaintextJson: JSON.stringify({ name: "Baker" }) })) as { sealed?: string };
  return { old, sealed };
}

it("opens a second installation: passwords, provider keys and sealed bots, beside what is newer there", async () => {
  const { old, sealed } = await startOldComputer();
  const kit = await old.makeKit();
  expect(kit).not.toMatch(/sesame|sk-1/);
  const newer = startComputer();
  await newer.vault.vaultSave(login("bakery", "own"));
  // The same site as the kit's "shop" under another id, so a merge by id alone would leave two
  // logins for it.
  await newer.vault.vaultSave({ ...login("other id", "changed since"), siteName: "shop", url: "https://shop.test" });
  await newer.bots.nativeSealDaravor({ plaintextJson: "{}" });
  // Rows and key are compared as a whole after both failed restores: neither may leave a trace.
  const before = JSON.stringify([newer.database.all("SELECT * FROM vault_entries"), readFileSync(newer.keyFile, "utf8")]);
  expect(await newer.restore(kit, "wrong passphrase")).toEqual({ ok: false, error: "Invalid passphrase" });
  expect(await newer.restore(kit.slice(0, 200))).toEqual({ ok: false, error: "This file is no recovery kit, or only a part of one." });
  expect(JSON.stringify([newer.database.all("SELECT * FROM vault_entries"), readFileSync(newer.keyFile, "utf8")])).toBe(before);

  for (const computer of [startComputer(), newer]) {
    // The second round shows that restoring again adds no duplicates; the list lengths below would
    // grow otherwise.
    for (const _ of ["once", "again"]) expect(await computer.restore(kit)).toMatchObject({ ok: true, restoredVaultRecordsCount: 2 });
    // The newer computer keeps its own later password, while the empty one gets the kit's.
    expect(await computer.password("shop")).toBe(computer === newer ? "changed since" : "sesame");
    expect(await computer.vault.vaultList()).toHaveLength(computer === newer ? 2 : 1);
    expect(await computer.vault.vaultLoadSettingsSecrets()).toMatchObject({ "providers.openai.apiKey": "sk-1" });
    // The bot was sealed on the old computer, so it opens only if the kit also brought that
    // vault's key.
    expect(await computer.bots.nativeInspectDaravor({ encryptedPayload: sealed })).toMatchObject({ ok: true, metadata: { botName: "Baker" } });
  }
  expect(await newer.password("bakery")).toBe("own");
});

it("opens a kit whatever blanks were pasted around its passphrase", async () => {
  const { old } = await startOldComputer();
  // The kit is made with a blank after the passphrase and opened without one, then with one in
  // front.
  const { bundleJson = "" } = await old.recovery.exportRecoveryBundle({ passphrase: `${passphrase} `, companyEntityId });
  for (const typed of [passphrase, ` ${passphrase}`]) expect(await startComputer().restore(bundleJson, typed)).toMatchObject({ ok: true });
});

it.each([
  ["lost", null],
  ["damaged", "file abc"],
  ["locked away", "system vault-1"],
  ["given up", ""],
])("brings back what a key has sealed that was %s", async (_, text) => {
  const { old } = await startOldComputer();
  const kit = await old.makeKit();
  // This login is missing from the kit. It can come back only if the kit restores the key that
  // sealed the stored row.
  await old.vault.vaultSave(login("late", "after the kit"));
  // Verifying seals the waiting entries while the old key still works.
  await old.audit.verify(companyEntityId);
  spoilKey(old, text);
  const again = old.restart();
  expect(await again.restore(kit)).toMatchObject({ ok: true });
  expect([await again.password("shop"), await again.password("late")]).toEqual(["sesame", "after the kit"]);
});

it("leaves a vault whose key is lost to the kit that fits, and says so", async () => {
  const { old } = await startOldComputer();
  const foreign = startComputer();
  await foreign.vault.vaultSave(login("shop", "foreign"));
  const kit = await foreign.makeKit();
  // Kept aside to prove at the end that the refused kit left the stored rows as they were.
  const key = readFileSync(old.keyFile);
  spoilKey(old, null);
  await expect(old.password("shop")).rejects.toThrow("Your recovery kit brings everything back");
  const { ok, error } = await old.restart().restore(kit);
  // The rows here were sealed with the lost key, and a kit from another vault doesn't bring that
  // one.
  expect([ok, error]).toEqual([false, expect.stringContaining("made with another vault")]);
  writeFileSync(old.keyFile, key);
  expect(await old.password("shop")).toBe("sesame");
});

/**
 * Has no time of its own; the chain adds one when it stores the event.
 */
const event = (action: string) => ({ companyEntityId, category: "api_call", action, target: "stripe", outcome: "done", actor: "agent" });

it("finds a changed entry, a missing one, an added one, and a log that was made anew", async () => {
  const { audit, database, restart, keyFile } = startComputer();
  // Id "1" is sent twice, as by a page that doesn't know whether its event arrived. The repeat is
  // skipped while sealing, so four events make three entries.
  audit.note({ ...event("one"), id: "1" }, event("two"));
  audit.note({ ...event("one"), id: "1" }, event("three"));
  // What a killed host has not sealed, the next one seals.
  expect(await restart().audit.verify(companyEntityId)).toMatchObject({ valid: true, totalEntries: 3 });
  // The limit takes the newest two, yet they come oldest first.
  expect((await audit.read(companyEntityId, 2)).map(({ action }) => action)).toEqual(["two", "three"]);
  // Tampers inside a savepoint and rolls back, so each case starts from the same three entries.
  // Nothing waits to be sealed at this point, so verifying writes nothing in between.
  const spoil = async (...statements: string[]) => {
    database.exec("SAVEPOINT spoiled");
    for (const sql of statements) database.exec(sql);
    const { reason } = await audit.verify(companyEntityId);
    database.exec("ROLLBACK TO spoiled; RELEASE spoiled");
    return reason;
  };
  // The text changes but its hash stays, so recomputing fails at that very entry.
  expect(await spoil("UPDATE audit_events SET event = replace(event, 'two', 'ten') WHERE number = 2")).toContain("Entry 2 was changed");
  // The two entries left still form a proper chain; only the head, with its count of 3, gives the
  // loss away.
  expect(await spoil("DELETE FROM audit_events WHERE number = 3")).toContain("last entries are missing");
  expect(await spoil("DELETE FROM audit_events")).toContain("last entries are missing");
  // The copied hash was made for the start of the chain. As a fourth entry it would have to cover
  // the third one's hash.
  expect(await spoil("INSERT INTO audit_events SELECT 9, company, NULL, event, hash FROM audit_events WHERE number = 1")).toContain("Entry 4");
  // A hash has the same length as a seal, and count and last hash still fit, so only the
  // comparison with the key can fail.
  expect(await spoil("UPDATE audit_heads SET seal = hash")).toContain("another key");

  // A later entry must not vouch for it.
  spoilKey({ keyFile }, "");
  // The next seal is made with a new key. First comes an entry that says so, the fourth, and then
  // "four" as the fifth. The mark stands at 4, so the first 3 have nothing to vouch for them.
  const anew = restart();
  anew.audit.note(event("four"));
  expect(await anew.audit.verify(companyEntityId)).toMatchObject({ valid: false, totalEntries: 5, reason: expect.stringContaining("first 3 entries") });
});

it("notes what becomes of passwords and keys, and never one itself", async () => {
  const { vault, audit, makeKit, database } = startComputer();
  await vault.vaultSave({ ...login("shop", "sesame-17"), companyName: "Tea" });
  await vault.vaultGetCredentials({ query: "shop", activeCompanyName: "Tea", liveWebviewUrl: "https://shop.test/login" });
  await vault.vaultGetCredentials({ query: "shop", activeCompanyName: "Tea", blindOnly: true });
  await makeKit();
  await vault.vaultDelete({ id: "shop" });
  const entries = await audit.read(companyEntityId, 10);
  // Two lookups leave a single read_saved_secret entry, so five calls make four entries.
  expect(entries.map(({ action }) => action)).toEqual(["save_secret", "read_saved_secret", "export_recovery_kit", "delete_saved_secret"]);
  // Reading has sealed the waiting events by now, so this table holds them all. "sesame" also
  // covers "sesame-17".
  expect(JSON.stringify(database.all("SELECT * FROM audit_events"))).not.toContain("sesame");
});
