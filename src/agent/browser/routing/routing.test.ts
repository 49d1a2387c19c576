import { expect, it } from "vitest";
import { buildRealChromeOpenRequest, checkGoogleWebviewRefusal, shouldReturnToDockedBrowser } from "./real-chrome-routing.ts";
import { chooseTabForNavigation, type RoutedTab } from "./tab-choice.ts";

const tab = (id: string, url: string, more: Partial<RoutedTab> = {}): RoutedTab => ({ id, url, title: "", ...more });
const shopA = tab("a", "https://shop.test/");
/**
 * Without its last slash this is the target address, so it matches exactly, while shopA matches by
 * its domain alone.
 */
const shopB = tab("b", "https://shop.test/cart/");
const news = tab("n", "https://news.test/");

// In the first row tab a is in front, but b shows the wanted page, so b is reused and a is closed
// as a duplicate. In the second row a is protected and stays open.
it.each<[string, RoutedTab[], Partial<Parameters<typeof chooseTabForNavigation>[0]>, string]>([
  ["the tab that shows the page", [shopA, shopB], {}, "reuse_tab b, close a"],
  ["not the owner's", [{ ...shopA, userProtected: true }, shopB], { activeTabId: "b" }, "reuse_tab b, close "],
  ["another company's tab stays", [{ ...shopB, partition: "persist:company_x" }], { activeTabId: "b" }, "open_new_tab"],
  ["the agent leaves another site open", [news], { activeTabId: "n" }, "open_new_tab"],
  ["the owner goes on in the same tab", [news], { activeTabId: "n", isUserAction: true }, "reuse_current_same_domain"],
  ["the search page from the start is free", [tab("g", "https://www.google.com/")], { activeTabId: "g" }, "reuse_current_same_domain"],
  ["but not beside others", [tab("g", "https://www.google.com/"), news], { activeTabId: "g" }, "open_new_tab"],
  ["an empty tab of the owner's", [tab("e", "", { userProtected: true })], { activeTabId: "e" }, "open_new_tab"],
  ["no tab at all", [], {}, "open_new_tab"],
  ["as told", [shopB], { openInNewTab: true }, "open_new_tab"],
  ["as forced", [news], { forceCurrentTab: true, openInNewTab: true }, "use_current_forced"],
])("%s", (_, tabs, facts, expected) => {
  const { action, reusableTabId, duplicateTabIdsToClose } = chooseTabForNavigation({
    tabs, activeTabId: "a", isUserAction: false, targetDomain: "shop.test", targetUrl: "https://shop.test/cart",
    normalizeUrl: (url) => url.replace(/\/$/, ""), extractDomain: (url) => url.split("/")[2] ?? "",
    defaultPartition: "persist:own", desiredPartition: "persist:own", ...facts,
  });
  // Tab ids are compared when a tab is reused. With no duplicates the text ends in a space after
  // "close", as the second row expects.
  expect(reusableTabId ? `${action} ${reusableTabId}, close ${duplicateTabIdsToClose}` : action).toBe(expected);
});

// The rows fix which rule wins: a local page goes back although Chrome was named, and Google's
// page stays although the headed browser was asked for.
it.each([
  ["read_page", "http://localhost:3000/", "chrome", true],
  ["open_headed_browser", "https://docs.google.com/", "", false],
  ["open_headed_browser", "https://shop.test/", "chrome", true],
  ["navigate", "https://shop.test/cart", "", true],
  ["navigate", "https://shop.test/cart", "chrome", false],
  ["navigate", "https://news.test/", "", false],
  ["switch_tab", "https://news.test/", "", true],
  ["switch_tab", "https://mail.google.com/", "", false],
])("%s to %s (%s) goes back to the docked browser: %s", (toolName, targetUrl, explicitBrowser, isBack) => {
  const facts = { targetUrl, toolName, explicitBrowser, preservedDockedUrl: "https://shop.test/", hasOpenChromeTabOnTargetOrigin: false };
  expect(shouldReturnToDockedBrowser({ ...facts, viewMode: "chrome" })).toBe(isBack);
  expect(shouldReturnToDockedBrowser({ ...facts, viewMode: "compact" })).toBe(false);
});

// A refusal phrase moves the task on accounts.google.com, but not in a challenge step, a mail, a
// developer page or on another site. The first two rows are refusals by address, without such a
// phrase.
it.each([
  ["https://www.google.com/sorry/index?q=1", "Our systems have detected unusual traffic", true],
  ["https://accounts.google.com/v3/signin/rejected", "", true],
  ["https://accounts.google.com/", "Couldn’t sign you in", true],
  ["https://accounts.google.com/v3/signin/challenge/pwd", "Couldn't sign you in", false],
  ["https://mail.google.com/mail/u/0/", "Ana: Couldn't sign you in", false],
  ["https://developers.google.com/identity/protocols/oauth2", "Error 403: disallowed_useragent", false],
  ["https://shop.test/", "Couldn't sign you in", false],
])("%s with %j moves to real Chrome: %s", (url, bodyText, shouldEscalate) => {
  expect(checkGoogleWebviewRefusal({ url, title: "", bodyText, activeAlerts: [] }).shouldEscalate).toBe(shouldEscalate);
});

it("opens real Chrome for the account of the tab in front, and never an isolated tab for another's", () => {
  const request = (partition: string) => buildRealChromeOpenRequest({
    tabs: [{ ...news, expectedAccount: " Ana@shop.test" }, { ...shopA, partition }], activeTabId: "a", currentUrl: "",
    knownAccountByPartition: { "persist:acct_bo": "bo@shop.test" }, fallbackAccountEmail: "owner@shop.test",
  }).accountEmail;
  // Bo's partition is found among the known accounts. Eve's isn't and gets no account, although
  // others are at hand. The plain partition takes Ana's from the other tab before the fallback.
  expect([request("persist:acct_bo"), request("persist:acct_eve"), request("persist:own")]).toEqual(["bo@shop.test", undefined, "ana@shop.test"]);
});
