// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, expect, it, vi } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { takeNews } from "../tabs/agent-news.ts";
import { followCopies } from "./copied-text.ts";

const key = "sk_live_4f8aQ1zR9wTk2LmX";

afterEach(() => chatStore.setBusy(null));

it.each([
  ["the agent copies at its provider", "https://dashboard.stripe.com/apikeys", "session", true],
  ["any other page copies", "https://thief.test/", "session", false],
  ["the owner copies for himself", "https://dashboard.stripe.com/apikeys", null, false],
])("a key that %s", async (_case, url, busySessionId, isKept) => {
  const agent = createDockedBrowserAgent();
  chatStore.setBusy(busySessionId);
  const page = Object.assign(document.createElement("div"), { getURL: () => url, getTitle: () => "API keys" }) as unknown as DockedWebviewElement;
  followCopies(agent, page);
  page.dispatchEvent(new CustomEvent("copied", { detail: { text: ` ${key}\n` } }));
  expect(agent.taskMemory.recentCapturedApiKeyHandles).toHaveLength(1);
  if (isKept) await vi.waitFor(() => expect(agent.taskTabs.news).toHaveLength(1));
  const [handle = ""] = /(?<=VAULT_SECRET_HANDLE:)[^\]]+/.exec(takeNews(agent).join("\n")) ?? [];
  expect(await agent.revealVaultSecret(handle)).toBe(isKept ? key : null);
  expect(agent.vaultEntries).toMatchObject(isKept ? [{ siteName: "stripe.com ••••2LmX", url: "https://dashboard.stripe.com", entryType: "api_key" }] : []);
});

it("what was copied is saved under the name that the model gives, and nothing is not", async () => {
  const agent = createDockedBrowserAgent();
  const page = Object.assign(document.createElement("div"), { getURL: () => "https://mill.test/settings/keys", getTitle: () => "Keys" }) as unknown as DockedWebviewElement;
  page.setAttribute("partition", "persist:mill");
  agent.getActiveWebview = () => page;
  followCopies(agent, page);
  const save = () => agent.executeAction({ tool: "save_vault", siteName: "Mill", entryType: "api_key", fromClipboard: true }, { isOwners: true });
  expect(await save()).toContain("nothing has been copied");
  page.dispatchEvent(new CustomEvent("copied", { detail: { text: "8f3a1b2c9d7e-us21\n" } }));
  await save();
  expect(await agent.revealVaultSecret("Mill")).toBe("8f3a1b2c9d7e-us21");
});
