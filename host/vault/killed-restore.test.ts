import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import { importOf, prepareKilledHost, runAndKill } from "../../tests/world/killed-host.ts";
import { openDatabase } from "../data/database.ts";
import { openVault } from "./vault-family.ts";

const count = 800;
const keyStore = { read: () => Promise.reject(new Error("none")), write: () => Promise.reject(new Error("none")) };

prepareKilledHost(["host/vault/vault-family.ts", "host/data/database.ts"]);

it("a host killed while it takes a kit leaves the vault whole, or as it was", async () => {
  const path = mkdtempSync(join(tmpdir(), "killed-restore-"));
  const open = async <Answer>(work: (vault: VaultOperations) => Promise<Answer>) => {
    const { database } = openDatabase(join(path, "studio.db"));
    const answer = await work(openVault({ path, database }, { keyStore }).family() as VaultOperations);
    database.close();
    return answer;
  };
  await open((vault) => vault.vaultSave({ id: "own", siteName: "Own", url: "https://own.test", password: "sesame" }));
  const script = `
    ${importOf("openVault", "vault-family")}${importOf("openDatabase", "database")}
    const { database } = openDatabase(${JSON.stringify(join(path, "studio.db"))});
    const none = () => Promise.reject(new Error("none"));
    const vault = openVault({ path: ${JSON.stringify(path)}, database }, { keyStore: { read: none, write: none } });
    await vault.getKey();
    const entries = Array.from({ length: ${count} }, (_, index) => ({
      entry: { id: "e" + index, siteName: "Site " + index, url: "https://site" + index + ".test", username: "ana", hasPassword: true, notes: "", updatedAt: 1 }, otherIds: [], secret: "secret-" + index,
    }));
    console.log("begins");
    await vault.takeContent({ key: Buffer.alloc(32).toString("base64"), entries, settingsSecrets: {} });
  `;
  const kills: boolean[] = [];
  for (const afterMs of [5, 20, 50, 100, 200]) {
    kills.push(await runAndKill(script, { afterMs }));
    const [entries, own] = await open(async (vault) => [await vault.vaultList(), await vault.vaultGetCredentials({ query: "own" })]);
    expect([1, count + 1]).toContain(entries.length);
    expect(own?.password).toBe("sesame");
    if (entries.length > 1) break;
  }
  expect(kills).toContain(true);
  rmSync(path, { recursive: true, force: true });
}, 60_000);
