// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyOfEntry, saveEntry, type VaultForm } from "./save-entry.ts";

it("saves for the company at work, then for another, and for every company once that is emptied", async () => {
  const work = (companyName: string) => projectHub.upsertProjectFromIdentityLock({ companyName, projectName: `${companyName} app` });
  await work("Tea");
  const form: VaultForm = { siteName: "Bank", url: "https://bank.test/", username: "ann", password: "x", notes: "", company: "", sharedWith: [], entryType: "login" };
  const save = async (company: string) => {
    const [stored = null] = dockedBrowserAgent.vaultEntries;
    await saveEntry({ ...form, company }, stored);
    return companyOfEntry(dockedBrowserAgent.vaultEntries[0] ?? null);
  };
  expect([await save(""), await save("Oak"), await save("")]).toEqual(["Tea", "Oak", ""]);
  await work("Elm");
  expect(await dockedBrowserAgent.findVaultEntry("Bank")).toMatchObject({ username: "ann", hasPassword: true });
});
