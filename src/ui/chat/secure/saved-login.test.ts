// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it, vi } from "vitest";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { saveSecret } from "#agent/browser/vault/save-secret.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { prefillSecret, readSignInPage, savedUserNames } from "./prefill-secret.ts";
import { saveSecureBlockToVault, typeOneTimeCode } from "./secure-block-actions.ts";
import { detectTypedSecret } from "./typed-secret.ts";

vi.mock("#turn/send-chat-message.ts", () => ({ sendChatMessage: vi.fn() }));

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
  // Told without a name, at the page where he has changed it.
  const nameless = { ...post, url: "https://post.test/account/password", username: "", secret: "newer" };
  await saveSecret(nameless);
  expect(await agent.revealVaultSecret("https://post.test/")).toBe("newer");
  expect(agent.vaultEntries.find((entry) => entry.id === id)).toMatchObject({ username: "ann", url: "https://post.test/" });
  await work("Tea");
  await expect(saveSecret(nameless)).rejects.toThrow("Several accounts are saved");
});

it("offers the user names of the company on screen, while a task is at work for another one", async () => {
  const work = (companyName: string) => projectHub.upsertProjectFromIdentityLock({ companyName, projectName: `${companyName} app` });
  const save = (companyName: string) => agent.saveVaultEntry({ siteName: "Bank", url: "https://bank.test/", username: `${companyName}@bank.test`, password: "p", companyName });
  await save("Tea");
  await save("Oak");
  const oak = await work("Oak");
  await work("Tea");
  expect(savedUserNames("https://bank.test/")).toEqual(["Tea@bank.test"]);
  chatStore.updateSessions(() => [{ id: "oak", projectId: oak?.id, messages: [], updatedAt: 1 } as Partial<ListedChat> as ListedChat]);
  chatStore.setActiveSession("oak");
  expect([projectHub.getActiveProject()?.companyName, savedUserNames("https://bank.test/")]).toEqual(["Tea", ["Oak@bank.test"]]);
  chatStore.updateSessions(() => []);
});

it("keeps the keys of two services apart, and renews that of one", async () => {
  const save = async (text: string) => saveSecret(prefillSecret("api_key", detectTypedSecret(text), { text, currentUrl: "" }));
  const slackKey = (end: string) => `Our Slack token is xoxb-1234567890-aB3dE5gH7jK9m${end}`;
  const saved = [await save(slackKey("one")), await save("Publish it with npm_aB3dE5gH7jK9mN1pQ3sT5vW7aB3dE5gH7jK9"), await save(slackKey("two"))];
  expect(saved.map(({ siteName }) => siteName)).toEqual(["slack.com (API_SECRET_KEY)", "Saved Service (API_SECRET_KEY_2)", "slack.com (API_SECRET_KEY)"]);
});

it("neither signs in nor types a code in the middle of another chat's task", async () => {
  agent.injectVaultCredentialById = vi.fn(async () => ({ ok: true, needsOwner: false, message: "" }));
  const typed = { mode: "login" as const, url: "https://mill.test/", siteName: "Mill", envKey: "", username: "ann", secret: "stone-4711" };
  const block = { number: 1, sessionId: "", mode: "login" as const, detection: null, isHoldingBack: false, notes: "" };
  const save = () => saveSecureBlockToVault({ typed, block, shouldContinue: true, isNameless: false, sendDraft: () => {}, showStatus: () => {} });
  chatStore.setBusy("another chat");
  await save();
  expect(agent.injectVaultCredentialById).not.toHaveBeenCalled();
  agent.injectEphemeral2FACode = vi.fn(async () => ({ ok: true, message: "" }));
  expect(await typeOneTimeCode("482913")).toContain("Another task has the browser");
  expect(agent.injectEphemeral2FACode).not.toHaveBeenCalled();
  expect(sendChatMessage).toHaveBeenCalledWith(expect.stringContaining("The sign-in is not finished yet"), undefined, expect.anything());
  chatStore.setBusy(null);
  await save();
  expect(agent.injectVaultCredentialById).toHaveBeenCalledOnce();
});
