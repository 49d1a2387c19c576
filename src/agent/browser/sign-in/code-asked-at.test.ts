/*
 * Checks the two rules that tie a one-time code to the site that asked for it: which page may
 * receive it, and which tab it goes to. Each test uses its own chat ids, because the remembered
 * address is kept per chat.
 */
import { expect, it } from "vitest";
import { codeAskedAt, findTabForCode, strangerToCode } from "./code-asked-at.ts";

it("keeps a one-time code from a site that hasn't asked for it", () => {
  // The subdomain that asked and its parent domain count as one site. Chat "c2" has no remembered
  // address, so nothing is held back there.
  codeAskedAt.set("c1", "https://login.tea.test/code");
  expect(["https://tea.test/in", "https://prizes.test/code"].map((address) => strangerToCode("c1", address))).toEqual(["", expect.stringContaining("login.tea.test has asked for the code, and the page in front belongs to prizes.test")]);
  expect(strangerToCode("c2", "https://prizes.test")).toBe("");
});

it.each([
  ["where it was asked for", ["https://mail.google.com/", "https://accounts.google.com/code"], "https://accounts.google.com/code", 1],
  ["in a page that has moved on since", ["https://tea.test/shop", "https://tea.test/code?again", "https://mail.test/"], "https://tea.test/code", 0],
  ["nowhere once that page is closed", ["https://mail.test/"], "https://tea.test/code", undefined],
])("the code goes %s, whatever the owner has read it in", (_place, urls, asked, wanted) => {
  codeAskedAt.set("c3", asked);
  // Ids are positions in the list, and tab "0" is active. In the second case no address equals the
  // asked one, so the active tab of that site wins.
  const tabs = urls.map((url, index) => ({ id: String(index), url, title: "", partition: "" }));
  expect(findTabForCode("c3", { tabs, activeTabId: "0", viewMode: "compact" })?.id).toBe(wanted === undefined ? undefined : String(wanted));
});
