// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { setActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { followScopeLock, guardLinksInPage } from "./guard-links.ts";

it("keeps only the agent's clicks inside the border of a task, while it is at work", () => {
  const agent = createDockedBrowserAgent();
  agent.isWebviewChallengeScreen = () => false;
  const run = vi.fn(async (_world: number, scripts: readonly { code: string }[]) => scripts);
  const pageOf = (name: string) => ({ executeJavaScriptInIsolatedWorld: run, name }) as unknown as DockedWebviewElement;
  const [shop, news] = [pageOf("shop"), pageOf("news")];
  agent.tabWebviews.set("shop", shop).set("news", news);
  agent.ownersTabId = "news";
  const stop = followScopeLock(agent);
  // Taking the calls out with splice means that each check sees what ran since the one before it,
  // with one entry for each script that ran.
  const isLocked = () => run.mock.calls.splice(0).map(([, [script]]) => script?.code.includes("shop.test") ?? false);

  setActiveScopeLock({ enabled: true, label: "", allowedHosts: ["shop.test"], allowedPathPrefixes: [], allowCompanionVideoRoutes: false, pinnedReturnUrl: "", sourceReason: "" });
  // With no task under way, neither page has had a lock and neither needs one, so no script runs.
  expect(isLocked()).toEqual([]);
  chatStore.setBusy("here");
  // The single entry is the shop page: the news page is the owner's tab and stays free.
  expect(isLocked()).toEqual([true]);
  // A newly loaded page has lost its script. The remembered lock is dropped first, or the
  // unchanged lock would make guardLinks return early.
  guardLinksInPage(agent, shop);
  guardLinksInPage(agent, news);
  expect(isLocked()).toEqual([true]);
  agent.setControlMode("user");
  // Giving control to the owner sends the shop page a script built without a lock.
  expect(isLocked()).toEqual([false]);
  agent.setControlMode("agent");
  expect(isLocked()).toEqual([true]);
  chatStore.setBusy(null);
  expect(isLocked()).toEqual([false]);
  stop();
  setActiveScopeLock(null);
});
