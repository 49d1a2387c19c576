// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it } from "vitest";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { saveSecret } from "#agent/browser/vault/save-secret.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { readSignInPage } from "./prefill-secret.ts";

it("takes a new password for the account that several companies sign in to, and a first one for the company on screen", async () => {
  const work = (companyName: string) => projectHub.upsertProjectFromIdentityLock({ companyName, projectName: `${companyName} app` });
  const post = { mode: "login" as const, url: "https://post.test/login", siteName: "post.test", envKey: "", username: "ann" };
  await agent.saveVaultEntry({ siteName: "Post", url: "https://post.test/", username: "ann", password: "old", notes: "Mine" });
  await work("Tea");
  expect(await readSignInPage(post.url)).toEqual({ siteName: "", username: "ann" });
  const { id } = await saveSecret({ ...post, secret: "new" });
  await saveSecret({ ...post, username: "tea", secret: "teas" });
  await work("Oak");
  expect(await agent.revealVaultSecret("https://post.test/")).toBe("new");
  expect(agent.vaultEntries.find((entry) => entry.id === id)).toMatchObject({ siteName: "Post", notes: "Mine" });
  expect(agent.getCompanyScopedVaultEntries().map(({ username }) => username)).toEqual(["ann"]);
});
