// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import type { ToolStep } from "../actions/tool-step.ts";
import { closeTab } from "../actions/tools/tabs.ts";
import type { AgentTab } from "../core/contract.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { keepTabs } from "./keep-tabs.ts";
import { repairStoredTab } from "./stored-tab-repair.ts";

/**
 * The rows below start in this partition unless they set another, so a row that expects a
 * different one shows that the repair moved the tab.
 */
const own = "persist:company_acme";
const local = "persist:director_local";

// Tabs are kept in both stores, so what one test leaves behind could be opened again in the next.
beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

// Each row gives a name, the stored fields laid over a healthy tab, and the fields that the repair
// must produce. Fields that a row doesn't expect are not compared, apart from the common ones in
// the assertion.
it.each<[string, Partial<AgentTab>, Partial<AgentTab>]>([
  ["a failed page", { url: "chrome-error://chromewebdata/" }, { url: "https://www.google.com/" }],
  ["a page that is gone", { url: "https://shop.test/gone" }, { url: "https://shop.test/home", cleanTitle: "Jobber" }],
  ["a page of the owner's server", { url: "http://localhost:3000/gone", partition: local }, { url: "http://localhost:3000/gone" }],
  [
    "Cloudflare's details",
    { url: `https://dash.cloudflare.com/${"0a".repeat(16)}/Workers-and-Pages/view/shop/settings` },
    { url: `https://dash.cloudflare.com/${"0a".repeat(16)}/Workers-and-Pages` },
  ],
  ["the business suite", { url: "http://Business.facebook.com/latest" }, { url: "https://www.facebook.com/messages/" }],
  [
    "an account on a local page",
    { url: "http://localhost:3000", expectedAccount: "ana@x.test", profileLabel: "Ana" },
    { partition: local, expectedAccount: "", profileLabel: "", accountMatchStatus: "unknown" },
  ],
  ["a clean local page", { url: "http://localhost:3000", partition: local, profileLabel: "Dev" }, { partition: local, profileLabel: "Dev" }],
  ["an older partition", { partition: "persist:workspace_7", companyEntityId: "", companyName: "Tea" }, { partition: "persist:company_tea", companyEntityId: "tea" }],
  ["the client's older partition", { partition: "persist:vyrabot-browser", companyEntityId: "pardell_tree" }, { partition: "persist:company_lindbrook" }],
  ["a name for an account", { signedInAccount: "Ana", matchedWrongCompany: "ana@x.test" }, { signedInAccount: undefined, matchedWrongCompany: "" }],
  ["an account token", { signedInAccount: "acct_1f", expectedAccount: "ana@x.test" }, { signedInAccount: "acct_1f", expectedAccount: "ana@x.test" }],
  ["a sign-in page", { url: "https://accounts.google.com/", expectedAccount: "ana@x.test" }, { expectedAccount: undefined, accountMatchStatus: "unknown" }],
])("repairs %s", (_, stored, repaired) => {
  const tab = { id: "t", url: "https://shop.test/", title: "Shop", partition: own, companyEntityId: "acme", userProtected: true, ...stored };
  // Any address ending in "/gone" counts as blocked, with the shop's home page to fall back on.
  // The localhost row ends that way too, yet has to keep its address: the verdict must not move a
  // page of the owner's server.
  const result = repairStoredTab(tab, (url) => (url.endsWith("/gone") ? { blocked: true, fallbackUrl: "https://shop.test/home" } : { blocked: false }));
  // The row comes last, so it can replace a common expectation: the page that is gone expects
  // "Jobber" instead of "Shop".
  expect(result).toMatchObject({ id: "t", cleanTitle: "Shop", userProtected: true, ...repaired });
});

it("opens the tabs again after a reload, and in the next start", async () => {
  const first = createDockedBrowserAgent();
  const end = keepTabs(first);
  // Waits for the first copy. Nothing waits after end(), so the changes made in between must be
  // stored by the time it returns.
  await vi.waitFor(() => expect(localStorage["daravor_browser_tabs_v1"]).toBeDefined());
  const shop = first.addTab({ url: "https://shop.test/" });
  // The number in adopt holds for the running page only. The tab comes back with its address, but
  // with adopt undefined.
  first.addTab({ url: "https://pop-up.test/", adopt: 7 });
  // A tab without an address is not brought back: three are added, two are expected.
  first.addTab();
  first.switchTab(shop.id);
  first.updateTabAccountMetadata(shop.id, { signedInAccount: "ana@x.test" });
  end();

  // The first round finds both stores filled. Its clear() empties localStorage, so of the two only
  // sessionStorage can supply the tabs in the second.
  for (const store of [localStorage, sessionStorage]) {
    const next = createDockedBrowserAgent();
    // Starts and ends the keeping at once, so the tabs must be back before keepTabs returns.
    keepTabs(next)();
    expect(next.getState()).toMatchObject({ activeTabId: shop.id, currentUrl: "https://shop.test/" });
    expect(next.tabs.map(({ url, adopt, signedInAccount }) => [url, adopt, signedInAccount]))
      .toEqual([["https://shop.test/", undefined, "ana@x.test"], ["https://pop-up.test/", undefined, undefined]]);
    store.clear();
  }
});

it("finds a tab by its number, and by what it shows in any order", () => {
  const agent = createDockedBrowserAgent();
  // The title's length makes the path: "Ana · Orders" is at /12 and "Oven 9" at /6.
  const names = ["Ana · Orders", "Oven 9"].map((title) => agent.addTab({ url: `https://shop.test/${title.length}`, title }).id);
  // Gives the position in names, or -1 when no tab is found, as no id is empty.
  const find = (query: string) => names.indexOf(agent.findTabByQueryOrId(query)?.id ?? "");
  // A number outweighs an outdated quoted title and address, but "#1 oven in town" finds nothing,
  // because its plain words contradict tab 1.
  expect(["tab_2", `Tab 2 [ACTIVE]: "Old" https://shop.test/old`, '#1 "Orders"', "#1 oven in town"].map(find)).toEqual([1, 1, 0, -1]);
  // "9" alone may match the title "Oven 9", while "tab 9" asks for a ninth tab and there are two.
  // "ana oven" fails since no single tab has both words.
  expect(["tab #2", "9", "orders of ana", "https://www.shop.test/6", "tab 9", "ana oven", "the tab", "orders.test"].map(find)).toEqual([1, 1, 0, 1, -1, -1, -1, -1]);
  // The third tab matches exactly what the first matches in part, so it must win for "orders" and
  // for the bare address. The fourth can be found only by its host, as its title says "Thank you".
  names.push(agent.addTab({ url: "https://shop.test/", title: "Orders" }).id, agent.addTab({ url: "https://flourmill.test/contact", title: "Thank you" }).id);
  expect(["https://shop.test/", "orders", "the Flour Mill tab"].map(find)).toEqual([2, 2, 3]);
});

it("closes no tab that only might be meant", async () => {
  const agent = createDockedBrowserAgent();
  for (const page of ["inbox", "sent"]) agent.addTab({ url: `https://mail.test/${page}` });
  // "mail" fits the host of both tabs, so the tool answers with a refusal instead of picking one.
  expect(await closeTab({ agent, action: { tool: "close_tab", target: "mail" } } as unknown as ToolStep)).toContain("Nothing was closed");
  expect(agent.tabs).toHaveLength(2);
});

it("closes the tabs whose numbers the model has read, though the first one's end moves the others up", async () => {
  const agent = createDockedBrowserAgent();
  for (const title of ["One", "Two", "Three", "Four"]) agent.addTab({ url: `https://${title}.test/`, title });
  // Fixes which tab each number means. Without this reading, "#3" would mean Four once Two is
  // closed.
  agent.getDynamicBrowserStateContext();
  // The repeated "#2" still means Two, which is gone by then, so it must not close the tab that
  // has moved up.
  for (const target of ["#2", "#3", "#2"]) await closeTab({ agent, action: { tool: "close_tab", target } } as unknown as ToolStep);
  expect(agent.tabs.map(({ title }) => title)).toEqual(["One", "Four"]);
});

it("comes back from a pop-up to the page that opened it", async () => {
  const agent = createDockedBrowserAgent();
  const shop = agent.addTab({ url: "https://shop.test/" });
  // Stands between the shop and its pop-up, so going back to the neighbouring tab would end on the
  // wrong page.
  agent.addTab({ url: "https://news.test/" });
  const popup = agent.addTab({ url: "https://accounts.google.com/", adopt: 7 }, { openerId: shop.id });
  await agent.closeTab(popup.id, { userInitiated: true });
  expect(agent.activeTabId).toBe(shop.id);
});

it("keeps pages of this machine apart from the company's sign-ins", () => {
  const agent = createDockedBrowserAgent();
  const { id, partition: company } = agent.addTab();
  const shown = () => agent.tabs.find((tab) => tab.id === id)?.partition;
  agent.updateTabUrlAndTitle(id, "http://localhost:3000/");
  expect(shown()).toBe(local);
  // A placeholder webview shows that the change of partition also drops the view made for the old
  // one.
  agent.tabWebviews.set(id, {} as never);
  agent.syncActiveTabMetadata("https://shop.test/", "Shop");
  expect([shown(), agent.tabWebviews.has(id)]).toEqual([company, false]);
  // A saved login's own partition stays when the tab goes to another public site; the company's
  // doesn't replace it.
  agent.updateTabAccountMetadata(id, { partition: "persist:acct_ana" });
  agent.syncActiveTabMetadata("https://mail.test/");
  expect(shown()).toBe("persist:acct_ana");

  agent.updateTabAccountMetadata(id, { signedInAccount: "ana@x.test", expectedAccount: "ana@x.test" });
  agent.updateTabUrlAndTitle(id, "https://mail.test/inbox");
  expect(agent.tabs).toMatchObject([{ signedInAccount: "ana@x.test" }]);
  // Another site clears who is signed in, which the move within mail.test did not, but the
  // expected account stays.
  agent.updateTabUrlAndTitle(id, "https://shop.test/");
  expect(agent.tabs).toMatchObject([{ signedInAccount: "", expectedAccount: "ana@x.test" }]);

  const listener = vi.fn();
  agent.subscribe(listener);
  // The partition is the same and the label undefined, so nothing changes and no listener may be
  // called.
  agent.updateTabAccountMetadata(id, { partition: "persist:acct_ana", profileLabel: undefined });
  expect(listener).not.toHaveBeenCalled();
  agent.updateTabAccountMetadata(id, { profileLabel: "Ana" });
  expect(listener).toHaveBeenCalledOnce();
});

it("opens another site with the company's sign-ins, not in the place of one saved login", () => {
  const agent = createDockedBrowserAgent();
  const company = agent.getWorkspacePartitionForActiveCompany().partition;
  agent.addTab({ url: "https://www.shop.test/", partition: "persist:acct_ana", expectedAccount: "ana@shop.test" });
  const partitionFor = (url: string) => agent.getEffectiveTargetPartitionForUrl(url).partition;
  // The second address merely begins with the shop's name; its site is evil.test, so it must not
  // get Ana's login.
  expect(["https://news.test/", "https://shop.test.evil.test/"].map(partitionFor)).toEqual([company, company]);
  expect(agent.getEffectiveTargetPartitionForUrl("https://news.test/").expectedAccount).toBe("");
  // A subdomain of the shop and a shared sign-in host both belong to the login in use, so they
  // keep its account.
  for (const url of ["https://my.shop.test/orders", "https://login.microsoftonline.com/common"]) {
    expect(agent.getEffectiveTargetPartitionForUrl(url).expectedAccount, url).toBe("ana@shop.test");
  }
});
