// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { beforeEach, expect, test } from "vitest";
import type { RealChromeStateReply, RealChromeTab } from "#common/operations/real-chrome-operations.ts";
import { setTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ToolStep } from "../actions/tool-step.ts";
import { closeTab } from "../actions/tools/tabs.ts";
import type { WritableAgent } from "../core/contract.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";

/**
 * Set anew before each test. Tests also write to the tabs directly, to act as the owner who uses
 * Chrome on their own.
 */
let agent: WritableAgent;
let tabs: RealChromeTab[];
let asked: string[];

/** A host whose real Chrome has one tab for each profile. */
const state = (): RealChromeStateReply => {
  // After a close, several tabs may be marked active. The first of them then counts as the one in
  // front.
  const active = tabs.find(({ isActive }) => isActive);
  return {
    ok: true, tabs, instanceCount: tabs.length, activeTargetId: active?.targetId ?? "", activeAccountEmail: active?.accountEmail ?? "",
  };
};
const show = (kind: string, { url, accountEmail = "" }: { url: string; accountEmail?: string }) => {
  asked.push(`${kind} ${url}`);
  // The account names the profile, so a second page for the same account replaces the first. Pages
  // without an account share the profile "default".
  const key = accountEmail || "default";
  tabs = [
    ...tabs.filter(({ profileKey }) => profileKey !== key).map((tab) => ({ ...tab, isActive: false })),
    { targetId: key, profileKey: key, webContentsId: -1, url, title: "Page", accountEmail, isActive: true, ownerWorkedAt: 0 },
  ];
  return state();
};

beforeEach(() => {
  tabs = [];
  asked = [];
  agent = createDockedBrowserAgent();
  setShellBridge({
    isDesktopShell: true,
    listRealChromeTabs: async () => state(),
    openRealChromeTab: async (request) => show("open", request),
    navigateRealChrome: async (request) => show("navigate", request),
    closeRealChrome: async (request) => {
      // Without closeAll one profile goes, and the tabs that are left become active, as if their
      // window had come to the front. Closing leaves no entry in the log.
      tabs = request.closeAll ? [] : tabs.filter(({ profileKey }) => profileKey !== request.profileKey).map((tab) => ({ ...tab, isActive: true }));
      return state();
    },
    // Succeeds even when no tab is left, so a key press that fails in a test didn't fail because
    // of this answer.
    execInRealChrome: async () => ({ ok: true }),
  } as Partial<ShellBridge> as ShellBridge);
  agent.addTab({ url: "https://shop.test/cart", title: "Cart" });
});

test("it opens, navigates or does nothing, whatever brings the page in front with the right account", async () => {
  const escalate = async (url: string, accountEmail?: string) => {
    // Marks where the log ends now, so that the result holds just what this call asked of Chrome.
    // An empty text means that the page in front was good enough.
    const before = asked.length;
    await agent.escalateToRealChromeSession({ url, reason: "keys", accountEmail });
    return asked.slice(before).join();
  };
  expect(await escalate("https://keys.test/list?of=a", " Ana@Tea.test")).toBe("open https://keys.test/list?of=a");
  // The page in front is /list?of=a. The site's root and the same path without a query are
  // satisfied by it; the different query of=b is not and asks for a navigation.
  expect(await escalate("https://keys.test/")).toBe("");
  expect(await escalate("https://keys.test/list")).toBe("");
  expect(await escalate("https://keys.test/list?of=b")).toBe("navigate https://keys.test/list?of=b");
  // The site is already in front, but for Ana. Another account needs a window of its own, even for
  // the bare root address.
  expect(await escalate("https://keys.test/", "bob@tea.test")).toBe("open https://keys.test/");
  expect(tabs.map(({ accountEmail }) => accountEmail)).toEqual(["ana@tea.test", "bob@tea.test"]);
});

test("it goes by the page that the owner has in front there, not by the one that it left", async () => {
  const escalate = async (accountEmail: string) => {
    const before = asked.length;
    await agent.escalateToRealChromeSession({ url: "https://ads.test/new", reason: "keys", accountEmail });
    return asked.slice(before).join();
  };
  await escalate("bob@oak.test");
  await escalate("ana@tea.test");
  // The owner brings Bob's window to the front. Ana's still shows the wanted page, yet an open is
  // expected, because hers is no longer in front.
  tabs = tabs.map((tab) => ({ ...tab, isActive: tab.accountEmail === "bob@oak.test" }));
  expect(await escalate("ana@tea.test")).toBe("open https://ads.test/new");

  tabs = tabs.map((tab) => (tab.isActive ? { ...tab, url: "https://news.test/" } : tab));
  expect(await escalate("ana@tea.test")).toBe("navigate https://ads.test/new");
  tabs = tabs.map((tab) => ({ ...tab, url: `https://${tab.profileKey.replace("@", ".")}/` }));
  await agent.refreshRealChromeTabs();
  expect(agent.currentUrl).toBe("https://ana.tea.test/");
  await agent.closeRealChromeWindow("ana@tea.test");
  expect(agent.currentUrl).toBe("https://bob.oak.test/");
});

test("a page opens with what is saved for its own site, and of several accounts with the one that was used last", async () => {
  const save = (username: string, url: string) => agent.saveVaultEntry({ siteName: username, url, username, password: "x" });
  await save("till@tea.test", "https://shop.test/");
  await save("ana@tea.test", "https://ads.test/");
  const accountFor = (url: string) => agent.resolvePreferredChromeAccountEmail("", undefined, url);
  agent.syncPassiveTabAccountSignals(agent.activeTabId, []);
  expect([accountFor("https://shop.test/"), accountFor("https://ads.test/")]).toEqual(["till@tea.test", "ana@tea.test"]);
  // Bob's entry is saved after Ana's, so the last save alone would favour him. Remembering Ana's
  // account has to outweigh it.
  await save("bob@tea.test", "https://ads.test/");
  agent.rememberChromeAccountForTab("ana@tea.test");
  expect(accountFor("https://ads.test/")).toBe("ana@tea.test");
});

test("another company's page doesn't open with the account of the one before", async () => {
  const work = async (companyName: string) => {
    const project = { companyName, projectName: companyName, projectPath: `/work/${companyName}` };
    await projectHub.upsertProjectFromIdentityLock(project);
    agent.setProjectIdentityLock(project);
  };
  await work("Tea Shop");
  agent.addTab();
  await agent.escalateToRealChromeSession({ url: "https://ads.test/", reason: "keys", accountEmail: "ana@tea.test" });
  // Locking the same company again must change nothing: Chrome stays in front and Ana's account is
  // still preferred.
  await work("Tea Shop");
  expect(agent.viewMode).toBe("chrome");
  expect(agent.resolvePreferredChromeAccountEmail("", "", "https://ads.test/")).toBe("ana@tea.test");
  // A sample address and the word "none" count as no account and fall back to Ana's, while Bob's
  // address is taken out of the text around it.
  const asWritten = ["ana@example.com", "none", "Bob <bob@tea.test>"].map((account) => agent.resolvePreferredChromeAccountEmail(account, "", "https://ads.test/"));
  expect(asWritten).toEqual(["ana@tea.test", "ana@tea.test", "bob@tea.test"]);
  await work("Oak");
  expect(agent.viewMode).toBe("compact");
  expect(agent.resolvePreferredChromeAccountEmail("", "", "https://ads.test/")).toBe("");
});

test("the docked tab comes back with the last window, also when another one was closed meanwhile", async () => {
  // This second docked tab is in front when Chrome takes over, so it is the one noted for the
  // return.
  const other = agent.addTab({ url: "https://mail.test/", title: "Mail" });
  await agent.openRealChromeTab("https://keys.test/", "ana@tea.test");
  await agent.openRealChromeTab("", "bob@tea.test");
  expect([agent.currentUrl, agent.chromeReturnDockedTabState?.url]).toEqual(["https://www.google.com/", "https://mail.test/"]);
  expect(["https://www.keys.test/a", "http://localhost:3000/"].map(agent.hasOpenRealChromeTabForTarget)).toEqual([true, false]);

  await agent.closeRealChromeWindow("bob@tea.test");
  expect([agent.viewMode, agent.realChromeRunning]).toEqual(["chrome", true]);
  // The noted tab is gone before Chrome closes, so the shop's tab from the setup has to come back
  // in its place.
  await agent.closeTab(other.id);
  await agent.closeRealChromeWindow();
  expect([agent.viewMode, agent.realChromeRunning, agent.currentUrl]).toEqual(["compact", false, "https://shop.test/cart"]);
  expect(agent.chromeReturnDockedTabState).toBeNull();
});

test("a tab that is closed while real Chrome is in front is one of its own", async () => {
  agent.readPageSnapshot = async () => "";
  for (const account of ["ana@tea.test", "bob@tea.test"]) await agent.openRealChromeTab(`https://shop.test/2/${account}`, account);
  const closed: string[] = [];
  // The new length that push gives is never zero, so this replacement reports success, while the
  // Chrome tabs stay as they are.
  agent.closeRealChromeTab = async (targetId) => Boolean(closed.push(targetId));
  const close = (target: string) => closeTab({ agent, action: { tool: "close_tab", target }, signal: new AbortController().signal } as unknown as ToolStep);
  // The word "shop" fits both Chrome tabs, so neither is closed. "ana" fits one, and an empty
  // target means the tab in front, which is Bob's.
  expect(await close("shop")).toContain("Nothing was closed");
  await close("ana");
  await close("");
  // Only docked tabs have numbers.
  agent.addTab({ url: "https://mail.test/" });
  // A "2" also occurs in both Chrome addresses, but it closes the second docked tab: the list of
  // closed Chrome tabs doesn't grow.
  expect(await close("2")).toContain("Closed the tab");
  expect([closed, agent.tabs.length]).toEqual([["ana@tea.test", "bob@tea.test"], 1]);
});

test("a step that was stopped takes nobody to real Chrome, and one that finds it closed is not done in the docked page", async () => {
  expect(await agent.openRealChromeTab("https://keys.test/", "", AbortSignal.abort())).toBe(false);
  expect(agent.viewMode).toBe("closed");
  await agent.openRealChromeTab("https://keys.test/");
  agent.isAgentActing = true;
  // Empties Chrome without telling the agent. The key press has to fail, and the task learns of
  // the change of page as news.
  tabs = [];
  expect(await agent.pressKeyInRealChrome("Enter")).toBe(false);
  expect([agent.viewMode, agent.currentUrl]).toEqual(["compact", "https://shop.test/cart"]);
  expect(agent.taskTabs.news).toEqual([{ text: expect.stringContaining("Real Chrome was closed"), isPageChanged: true }]);
});

// The docked tab shows shop.test and Chrome keys.test. A local address, the docked site or a
// switch to a page open in neither leads back. A wish for Chrome, or a site that is open there,
// keeps the step in Chrome.
test.each([
  ["http://localhost:3000/", "navigate", undefined, true],
  ["https://shop.test/pay", "navigate", undefined, true],
  ["https://shop.test/pay", "navigate", "chrome", false],
  ["https://keys.test/new", "navigate", undefined, false],
  ["https://elsewhere.test/", "switch_tab", undefined, true],
] as const)("a step to %s (%s, %s) leads back to the docked browser: %s", async (url, tool, browser, isBack) => {
  await agent.openRealChromeTab("https://keys.test/");
  const { returnedFromChrome } = await agent.maybeReturnFromChromeToDockedForTarget(url, tool, browser);
  expect([returnedFromChrome, agent.viewMode]).toEqual([isBack, isBack ? "compact" : "chrome"]);
});

test("the next chat's task begins in the docked browser again, and the same chat goes on in Chrome", async () => {
  const work = (sessionId: string) => setTaskAtWork({ sessionId } as TaskFacts);
  work("ads");
  await agent.openRealChromeTab("https://keys.test/");
  const goesBack = async () => (await agent.maybeReturnFromChromeToDockedForTarget("https://news.test/", "navigate")).returnedFromChrome;
  expect(await goesBack()).toBe(false);
  work("letters");
  expect(await goesBack()).toBe(true);
  // The task at work isn't set through the agent, so the new agent of the next test wouldn't clear
  // it.
  setTaskAtWork(null);
});
