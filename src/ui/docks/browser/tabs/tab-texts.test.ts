import { expect, test } from "vitest";
import type { AgentTab } from "#agent/browser/core/contract.ts";
import { withAccountsAtHome } from "../account/accounts-at-home.ts";
import { accountBadgeOf, companySigns, describeMismatch, describeTab } from "./tab-texts.ts";

const tab: AgentTab = { id: "1", url: "http://shop.test/", title: "Shop", partition: "persist:company_tea" };
const isolated = { partition: "persist:acct_ana__tea_test" };
const ana = { signedInAccount: "ana@tea.test" };

test.each<[Partial<AgentTab>, ReturnType<typeof accountBadgeOf>]>([
  [{}, null],
  [{ profileLabel: "ana@tea" }, { text: "ana@tea", tone: "neutral", isMismatch: false, isEmptyProfile: false }],
  [{ ...isolated, profileLabel: "ana@tea" }, { text: "ana@tea", tone: "running", isMismatch: false, isEmptyProfile: true }],
  [{ ...isolated, ...ana, profileLabel: "ana@tea" }, { text: "ana@tea.test", tone: "done", isMismatch: false, isEmptyProfile: false }],
  [{ ...ana, accountMatchStatus: "mismatch" }, { text: "ana@tea.test", tone: "failed", isMismatch: true, isEmptyProfile: false }],
])("%j has the badge %j", (fields, badge) => {
  expect(accountBadgeOf({ ...tab, ...fields })).toEqual(badge);
});

test("a tab says what its owner may want to know of it", () => {
  expect(describeTab({ ...tab, url: "", title: "" })).toBe("Tab");
  const known = { ...tab, ...ana, expectedAccount: "bob@oak.test", companyName: "Tea", userProtected: true };
  expect(describeTab({ ...known, accountMatchStatus: "mismatch", mismatchReason: "It is Oak's.", matchedWrongCompany: "Oak" })).toBe(
    ["Shop", "http://shop.test/", "Signed in as ana@tea.test", "It is Oak's.", "For Tea", "✋ You have worked here: the agent neither closes it nor uses it for something else"].join("\n"),
  );
  expect(describeTab({ ...tab, profileLabel: "ana@tea" })).toContain("Has the sign-ins of ana@tea");
});

test("a tab's company is named only beside those of others", () => {
  const [tea, oak] = [{ ...tab, companyName: "Tea" }, { ...tab, companyName: "Oak" }];
  const named = (...tabs: AgentTab[]) => tabs.map(companySigns(tabs));
  expect([named(tea, oak, tab), named(tea, tea)]).toEqual([["Tea", "Oak", undefined], [undefined, undefined]]);
});

test("a mismatch is told in words", () => {
  expect(describeMismatch({ ...tab, ...ana })).toBe("");
  expect(describeMismatch({ ...tab, accountMatchStatus: "mismatch" })).toBe('Signed into "different account" instead of "expected profile".');
});

test("an account isn't wrong because the owner has asked for another one, which has its own tab", () => {
  const mismatch = { ...tab, ...ana, expectedAccount: "bob@tea.test", accountMatchStatus: "mismatch" as const };
  const bob = { ...tab, id: "2", partition: "persist:acct_bob__tea_test", signedInAccount: "bob@tea.test" };
  const problemsIn = (...tabs: AgentTab[]) => withAccountsAtHome(tabs).map((shown) => describeMismatch(shown) !== "");
  expect(problemsIn(mismatch)).toEqual([true]);
  expect(problemsIn(mismatch, bob)).toEqual([false, false]);
  expect(problemsIn({ ...mismatch, ...isolated })).toEqual([false]);
  expect(problemsIn({ ...mismatch, partition: bob.partition }, bob)).toEqual([true, false]);
  expect(problemsIn({ ...mismatch, matchedWrongCompany: "Oak" }, bob)).toEqual([true, false]);
});
