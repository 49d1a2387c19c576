// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import type { WritableAgent } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { startDirectorQaRun } from "#agent/director/qa/qa-run.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { getActiveScopeLock, setActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { normalizeProjectRecord } from "#projects/hub/project-records.ts";
import { runChatTurn } from "../run-chat-turn.ts";
import { newSession } from "../sessions/new-session.ts";
import { stopAllActivity } from "../stop/stop-all-activity.ts";
import { runBridgeBrowserTask } from "./bridge-browser-task.ts";
import { findBestTabForUrl } from "./tab-match.ts";

const agent: WritableAgent = dockedBrowserAgent;

vi.mock("../run-chat-turn.ts", () => ({ runChatTurn: vi.fn(async () => "It is empty.") }));
vi.mock("#agent/director/qa/qa-run.ts");

const navigateToUrl = vi.spyOn(agent, "navigateToUrl").mockResolvedValue({ ok: true });
const focusRealChromeTarget = vi.spyOn(agent, "focusRealChromeTarget");
const openRealChromeTab = vi.spyOn(agent, "openRealChromeTab");
const dockRequests = vi.fn();
onWindowEvent("daravor-open-right-dock", dockRequests);

beforeEach(() => {
  vi.clearAllMocks();
  agent.tabs = [];
  agent.viewMode = "compact";
  agent.addTab();
});

function task(fields: Partial<BridgeMessage> = {}): BridgeMessage {
  return {
    id: "br_1", timestamp: 0, sender: "cursor", type: "browser_task", title: "Check the cart", content: "Is it empty?",
    url: "", consoleErrors: [], status: "open", ...fields,
  };
}

async function run(message: BridgeMessage) {
  await runBridgeBrowserTask(message);
  const [prompt = "", , options] = vi.mocked(runChatTurn).mock.lastCall ?? [];
  await options?.preparePage?.(new AbortController().signal);
  return { prompt, options };
}

it.each<[string, Partial<BridgeMessage>, string]>([
  ["reads only, unless told otherwise", {}, "Check the cart\n\n[Delegated Browser Task from Cursor · Read-Only Mode]\n\nIs it empty?"],
  ["names page and account", { readOnly: false, url: "https://shop.test/cart", accountEmail: "ann@shop.test", sender: "x" },
    "Check the cart\n\n[Delegated Browser Task from MCP Agent · Interactive Mode]\n\nTarget Account Profile: ann@shop.test\n\nIs it empty?\n\nStarting URL: https://shop.test/cart"],
  ["names no page twice", { title: "", url: "https://shop.test", content: "Look at https://shop.test now." },
    "[Delegated Browser Task from Cursor · Read-Only Mode]\n\nLook at https://shop.test now."],
  ["goes on where it was", { title: "", content: "", inReplyToId: "br_0", senderLabel: "Robo" },
    "[Follow-up direction from Robo for task br_0 — continue on the active browser tab]"],
])("%s", async (_case, fields, prompt) => {
  expect((await run(task(fields))).prompt).toBe(prompt);
});

it("tells the turn what it is part of, and works out of sight while the owner's own turn runs", async () => {
  const label = "🌐 Cursor → Browser Agent: Check the cart";
  expect((await run(task())).options).toMatchObject({
    compactDisplayLabel: label, bridgeTaskId: "br_1", replyToBridge: true, silentLiveIdeWorker: false,
  });
  expect(dockRequests).toHaveBeenCalledOnce();
  chatStore.setBusy("chat");
  expect((await run(task())).options).toMatchObject({ silentLiveIdeWorker: true, hiddenSystemTrigger: true });
  expect(dockRequests).toHaveBeenCalledOnce();
  chatStore.setBusy(null);
});

it("waits while the owner has the browser", async () => {
  agent.setControlMode("user");
  const done = run(task());
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(runChatTurn).not.toHaveBeenCalled();
  agent.setControlMode("agent");
  await done;
  expect(runChatTurn).toHaveBeenCalledOnce();

  agent.setControlMode("user");
  const stopped = runBridgeBrowserTask(task());
  // That gives the browser back as well.
  stopAllActivity();
  await stopped;
  expect(runChatTurn).toHaveBeenCalledOnce();
});

it("tells the program what came of it, unless that wants to hear nothing", async () => {
  agent.bridgeMessages = [task()];
  await run(task());
  const [answer, asked] = agent.bridgeMessages;
  expect(answer).toMatchObject({ inReplyToId: "br_1", sender: "daravor", content: "It is empty." });
  expect(asked).toMatchObject({ id: "br_1", status: "verified" });
  agent.bridgeMessages = [task()];
  await run(task({ replyToBridge: false }));
  expect(agent.bridgeMessages.map(({ id }) => id)).toEqual(["br_1"]);
});

it.each([[undefined, true], [true, true], [false, false]])("lets no step change anything when readOnly is %s: %s", async (readOnly, isHeld) => {
  expect((await run(task({ readOnly, intentHint: "web_account_admin_action" }))).options?.bridgeReadOnly).toBe(isHeld);
});

it("leaves the browser alone until its turn has come", () => {
  setActiveScopeLock({
    enabled: true, label: "Inbox", allowedHosts: ["mail.test"], allowedPathPrefixes: [], allowCompanionVideoRoutes: false,
    pinnedReturnUrl: "", sourceReason: "",
  });
  void runBridgeBrowserTask(task({ url: "https://shop.test/" }));
  expect(getActiveScopeLock()).not.toBeNull();
  expect(navigateToUrl).not.toHaveBeenCalled();
  setActiveScopeLock(null);
});

it("turns to the company of the task before it opens a page, however long that takes", async () => {
  const project = normalizeProjectRecord({ id: "tea", name: "Tea", path: "/work/tea" });
  vi.spyOn(projectHub, "matchProjectFromSignal").mockReturnValueOnce(project);
  vi.spyOn(projectHub, "selectProject").mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 150));
    return project;
  });
  navigateToUrl.mockImplementationOnce(async () => {
    expect(agent.getState().activeProjectPath).toBe("/work/tea");
    return { ok: true };
  });
  await run(task({ url: "https://shop.test/", projectPath: "/work/tea" }));
  expect(navigateToUrl).toHaveBeenCalledOnce();
});

it("leaves the chats of other companies out of it", async () => {
  const tea = await projectHub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/work/tea" });
  const oak = newSession({ title: "Oak", botId: "" }, normalizeProjectRecord({ id: "oak", name: "Oak", path: "/work/oak" }));
  chatStore.updateSessions((chats) => [oak, ...chats]);
  chatStore.setActiveSession(oak.id);
  const { options } = await run(task({ projectPath: "/work/tea" }));
  expect(findSession(options?.sessionId ?? "")?.projectId).toBe(tea?.id);
  chatStore.setActiveSession("");
});

it("opens the page where it fits best", async () => {
  const start = { expectedAccount: undefined, signal: expect.any(AbortSignal) };
  await run(task({ url: "https://shop.test/cart" }));
  expect(navigateToUrl).toHaveBeenLastCalledWith("https://shop.test/cart", { ...start, openInNewTab: false });

  const shop = agent.addTab({ url: "https://shop.test/cart" });
  agent.addTab({ url: "https://bank.test/" });
  await run(task({ url: "https://mail.test/" }));
  expect(navigateToUrl).toHaveBeenLastCalledWith("https://mail.test/", { ...start, openInNewTab: true });

  await run(task({ url: "https://shop.test/cart" }));
  expect(navigateToUrl).toHaveBeenCalledTimes(2);
  expect(agent.activeTabId).toBe(shop.id);
});

it.each(["file:///etc/passwd", "javascript:alert(1)", "vyra-app://bot_1/app.html"])("never opens %s for an outsider", async (url) => {
  const { prompt } = await run(task({ url }));
  expect(navigateToUrl).not.toHaveBeenCalled();
  expect(prompt).toContain("only http and https pages are opened");
});

it("leaves an address that may order something to the model, whose steps are judged", async () => {
  const { prompt } = await run(task({ url: "https://shop.test/order?tea=5" }));
  expect(navigateToUrl).not.toHaveBeenCalled();
  expect(prompt).toContain("https://shop.test/order?tea=5");
});

it("takes no browser that the program names only to rule it out", async () => {
  const pin = vi.spyOn(agent, "setTurnPinnedBrowserSurface");
  await run(task({ title: "Use the docked browser, not real Chrome" }));
  expect(pin).toHaveBeenLastCalledWith("docked");
  expect(focusRealChromeTarget).not.toHaveBeenCalled();
});

it("works in the owner's own Chrome when told to, and in the dock where there is none", async () => {
  const request = task({ title: "Check the login in Real  Chrome", url: "https://shop.test/" });
  focusRealChromeTarget.mockResolvedValue(false);
  openRealChromeTab.mockResolvedValueOnce(false);
  await run(request);
  expect(navigateToUrl.mock.lastCall?.[1]).not.toHaveProperty("forceCurrentTab");
  expect(dockRequests).toHaveBeenCalledOnce();

  openRealChromeTab.mockImplementationOnce(async () => {
    agent.setViewMode("chrome");
    return true;
  });
  await run(request);
  expect(navigateToUrl.mock.lastCall?.[1]).toHaveProperty("forceCurrentTab", true);
  expect(dockRequests).toHaveBeenCalledOnce();
});

it("begins a check of an app that is being developed here", async () => {
  await run(task({ url: "https://shop.test/" }));
  expect(startDirectorQaRun).not.toHaveBeenCalled();
  await run(task({ url: "http://localhost:3020/", targetMilestone: "m1" }));
  expect(vi.mocked(startDirectorQaRun).mock.lastCall?.[1]).toMatchObject({ signalId: "br_1", milestoneId: "m1", isFixReadyQaSession: false });
});

it.each([
  ["https://shop.test/cart", "", "cart"],
  ["shop.test", "", "root"],
  ["http://www.shop.test/", "", "root"],
  ["https://shop.test/", " Ben@shop.test", "ben"],
  ["https://bank.test/", "ben@shop.test", undefined],
  ["https://mail.test/", "", undefined],
  ["two words", "", undefined],
])("finds the tab for %s, account %j: %s", (url, account, id) => {
  const tabs = [
    { id: "root", url: "https://shop.test/" },
    { id: "cart", url: "https://shop.test/cart/1" },
    { id: "ben", url: "https://shop.test/", expectedAccount: "ben@shop.test" },
    { id: "ann", url: "https://bank.test/", signedInAccount: "ann@shop.test", expectedAccount: "ben@shop.test" },
    { id: "empty", url: "" },
  ];
  expect(findBestTabForUrl(tabs, url, account)?.id).toBe(id);
});
