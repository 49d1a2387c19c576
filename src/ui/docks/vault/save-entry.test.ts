// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyOfEntry, findReplaced, saveEntry, type VaultForm } from "./save-entry.ts";

it("saves for the company at work, then for another, and for every company once that is emptied", async () => {
  const work = (companyName: string) => projectHub.upsertProjectFromIdentityLock({ companyName, projectName: `${companyName} app` });
  await work("Tea");
  const form: VaultForm = { siteName: "Bank", url: "https://bank.test/", username: "ann", password: "x", notes: "", company: "", sharedWith: [], entryType: "login" };
  // Saves over the first stored entry, or anew while there is none, so the three calls below build
  // on one another.
  const save = async (company: string) => {
    const [stored = null] = dockedBrowserAgent.vaultEntries;
    await saveEntry({ ...form, company }, stored);
    return companyOfEntry(dockedBrowserAgent.vaultEntries[0] ?? null);
  };
  // With nothing stored, an empty company becomes the one at work, Tea. The second call moves that
  // entry to Oak. The third finds a stored entry, so empty stays empty and every company may use
  // it.
  expect([await save(""), await save("Oak"), await save("")]).toEqual(["Tea", "Oak", ""]);
  // Oak isn't the company at work, so the project's name is left out: "Tea app" would tie the
  // entry to Tea.
  await saveEntry({ ...form, siteName: "Post", company: "Oak" }, null);
  expect(dockedBrowserAgent.vaultEntries.find(({ siteName }) => siteName === "Post")).toMatchObject({ companyName: "Oak", projectName: "" });
  // Bank has no company by now, so it must still be found when the work is for Elm.
  await work("Elm");
  expect(await dockedBrowserAgent.findVaultEntry("Bank")).toMatchObject({ username: "ann", hasPassword: true });
});

it.each([
  ["Stripe", "https://stripe.com"], ["https://shop.test/admin (live)", "https://shop.test/admin"], [" shop.test ", "shop.test"], ["https//shop.com", "https://shop.com"], ["5173", "http://localhost:5173"],
  ["nas:8080", "nas:8080"], ["my bank", "my bank"],
])("saves for %j as %j", async (url, address) => {
  // The typed text is the site name too. saveEntry trims that name, hence the trimmed text in the
  // lookups below.
  const form: VaultForm = { siteName: url, url, username: "ann", password: " a b ", notes: "", company: "", sharedWith: [], entryType: "login" };
  await saveEntry(form, null);
  expect(await dockedBrowserAgent.findVaultEntry(url.trim())).toMatchObject({ url: address });
  // saveEntry hands the password on as typed, so the outer spaces are dropped after it; the inner
  // one must stay.
  expect(await dockedBrowserAgent.revealVaultSecret(url.trim())).toBe("a b");
});

it("knows which key a new one would replace", async () => {
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Tea", projectName: "Tea app" });
  const key: VaultForm = { siteName: "Pay", url: "https://pay.test/", username: "", password: "live", notes: "", company: "", sharedWith: [], entryType: "api_key" };
  expect(findReplaced(key)).toBeUndefined();
  await saveEntry(key, null);
  // The empty company falls back to the one on screen, Tea, as it does when saving. Case and outer
  // spaces of the name make no difference, nor does another secret.
  expect(findReplaced({ ...key, siteName: " pay ", password: "test" })).toMatchObject({ siteName: "Pay" });
  // Each change alone makes it a different credential: another name, another owner, another type.
  expect([{ siteName: "Pay (test)" }, { company: "Oak" }, { entryType: "login" as const }].map((change) => findReplaced({ ...key, ...change }))).toEqual([undefined, undefined, undefined]);
});
