// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import { currentTask } from "#agent/task/take-task-facts.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { followTask } from "./follow-task.ts";
import { runInOwnTab } from "./run-in-own-tab.ts";

const byOwner = { userInitiated: true };
// The store is shared by all tests here, so a task left running would reach into the next one.
afterEach(() => chatStore.setBusy(null));

/**
 * Both tabs are opened before the task starts, and mail comes last, so the agent begins its work
 * in mail with shop behind it. A click goes through runInOwnTab, which either calls run or answers
 * with a text of its own; "PAGE" marks where that text holds the page.
 */
function startTask() {
  const agent = createDockedBrowserAgent();
  followTask(agent);
  agent.readPageSnapshot = async () => "PAGE";
  const [shop, mail] = ["https://shop.test/", "https://mail.test/"].map((url) => agent.addTab({ url }).id) as [string, string];
  chatStore.setBusy("session");
  const run = vi.fn(async () => "Clicked.");
  const click = async () => (await runInOwnTab({ agent, action: { tool: "click" }, signal: new AbortController().signal, task: currentTask() }, run)).text;
  return { agent, shop, mail, run, click };
}

it("leaves the agent where it works until its task is done", async () => {
  const { agent, shop, mail, click } = startTask();
  // During a task, the owner's switch moves ownersTabId and leaves the agent's activeTabId alone.
  await agent.switchTab(shop, byOwner);
  expect(agent.getState()).toMatchObject({ activeTabId: mail, ownersTabId: shop, currentUrl: "https://mail.test/" });
  expect(await click()).toBe("Clicked.");
  // The reverse holds as well: a tab that the agent opens becomes its active one, without taking
  // the owner from shop.
  const third = agent.addTab({ url: "https://news.test/" }).id;
  expect(agent.getState()).toMatchObject({ activeTabId: third, ownersTabId: shop });
  chatStore.setBusy(null);
  // With the task over there is one front tab again, and it is the one the owner was looking at.
  expect(agent.getState()).toMatchObject({ activeTabId: shop, ownersTabId: "" });
});

it("knows which addresses the owner has opened himself, also once the agent has woken their tabs", () => {
  const { agent, shop } = startTask();
  const page = Object.assign(document.createElement("div"), { isLoading: () => false, getURL: () => "" });
  agent.registerTabWebview(shop, page as unknown as DockedWebviewElement);
  const open = (url: string) => {
    page.dispatchEvent(new CustomEvent("did-navigate", { detail: { url } }));
    return agent.tabs.find(({ id }) => id === shop)?.isOpenedByOwner;
  };
  // An address first reached while the task runs counts as the agent's.
  expect(open("https://shop.test/found-by-agent")).toBe(false);
  chatStore.setBusy(null);
  expect(open("https://shop.test/orders")).toBe(true);
  chatStore.setBusy("session");
  // The orders address stays the owner's because he went there between the tasks. The one below it
  // is new, and sharing its beginning isn't enough.
  expect(["orders", "orders/7/cancel"].map((path) => open(`https://shop.test/${path}`))).toEqual([true, false]);
});

it("takes an agent at work along to another account's profile only from its own page", async () => {
  const { agent, shop, mail } = startTask();
  // Opening a tab is all that navigation does here, and userInitiated is passed on so that addTab
  // can tell the owner's tabs from the agent's.
  agent.navigateToUrl = async (url, { userInitiated } = {}) => {
    agent.addTab({ url }, { userInitiated });
    return { ok: true };
  };
  await agent.switchTab(shop, byOwner);
  await agent.openTabInIsolatedProfile(shop, "ana@shop.test");
  // Shop is the owner's page and not the agent's, so the agent stays in mail and has nothing to be
  // told.
  expect([agent.activeTabId, agent.taskTabs.news]).toEqual([mail, []]);
  await agent.openTabInIsolatedProfile(mail, "ana@mail.test");
  // Mail is where the agent works: it moves along to the new tab and gets one piece of news about
  // it.
  expect([agent.activeTabId === mail, agent.taskTabs.news.length]).toEqual([false, 1]);
});

it("shows the next task no picture that a stopped one has left", () => {
  const { agent } = startTask();
  // The picture is left waiting when the task ends, and must not be handed out after that.
  agent.pendingWebcamSnapshotForAi = "data:image/png;base64,AA";
  chatStore.setBusy(null);
  expect(agent.takePendingPicture()).toBeNull();
});

it("turns the dock to the browser once in a task, and leaves it as the owner has it then", async () => {
  const { agent } = startTask();
  agent.lastDockedViewMode = "inline_chat";
  await agent.ensureScreenVisible();
  expect(agent.viewMode).toBe("inline_chat");
  await agent.setViewMode("closed");
  await agent.ensureScreenVisible();
  // The dock was already turned once in this task, so the owner's closing it stands. An urgent
  // call overrides that.
  expect(agent.viewMode).toBe("closed");
  await agent.ensureScreenVisible({ isUrgent: true });
  expect(agent.viewMode).toBe("inline_chat");
  await agent.setViewMode("closed");
  chatStore.setBusy(null);
  await agent.ensureScreenVisible();
  // The end of the task makes the one turn available again.
  expect(agent.viewMode).toBe("inline_chat");
});

it("unloads what the agent left longest ago in a long research, but nothing that the owner has looked at", async () => {
  const { agent } = startTask();
  // The form page alone counts as holding unsaved input.
  agent.checkTabHasDirtyFormState = async (id) => agent.tabs.find((tab) => tab.id === id)?.url === "https://form.test/";
  const open = (url: string) => agent.addTab({ url }).id;
  const [read, , table] = ["https://read.test/", "https://form.test/", "https://table.test/", "https://old.test/"].map(open);
  await agent.switchTab(read ?? "", byOwner);
  // With the four above and the last one below, the task opens 4 + 14 + 1 = 19 tabs.
  for (let page = 0; page < 14; page++) open(`https://news.test/${page}`);
  await agent.switchTab(table ?? "");
  open("https://last.test/");
  const asleep = () => agent.tabs.filter(({ isAsleep }) => isAsleep).map(({ url }) => url);
  // By age, read, form and table would go first, but the owner has looked at read, form is
  // unsaved, and the agent has just gone back to table. That leaves old and the first news page.
  // addTab doesn't wait for the unloading, hence the waiting here.
  await vi.waitFor(() => expect(asleep()).toEqual(["https://old.test/", "https://news.test/0"]));
  expect(agent.taskTabs.ids).toHaveLength(16);
});

it("holds back a click once when another page has come to the front", async () => {
  const { agent, shop, mail, run, click } = startTask();
  await agent.closeTab(mail, byOwner);
  // Closing mail put shop in front, so the click would have hit a page the agent hadn't seen. It
  // gets the news, the refusal and the new page's content instead.
  expect(await click()).toMatch(/^The tab "https:\/\/mail.test\/" was closed.*\n⚠️ click was not run.*\n\nPAGE$/);
  expect(run).not.toHaveBeenCalled();
  // Having been shown the page, the agent may click on the second try.
  expect(await click()).toBe("Clicked.");

  const news = agent.addTab({ url: "https://news.test/" }).id;
  await agent.switchTab(shop, byOwner);
  agent.setControlMode("user");
  // Taking control brings the agent's active tab to where the owner is, so the next click is held
  // back again.
  expect(agent.getState()).toMatchObject({ activeTabId: shop, ownersTabId: "" });
  agent.setControlMode("agent");
  expect(await click()).toContain("click was not run");
  // Both remaining tabs end up protected, also the one that the agent opened itself.
  expect(agent.tabs.map(({ id, userProtected }) => [id, userProtected])).toEqual([[shop, true], [news, true]]);
});
