/*
 * Runs the account rules on plain values: which partition a page or company gets, which address
 * the owner's prompt asks for, whether the page is signed in as that one, and when a bug report is
 * held back. Nothing is stubbed and no case leaves state for the next. Most tests are tables whose
 * rows pair a near miss with the case it resembles, so loosening or tightening one pattern tends
 * to break a neighbouring row.
 */
import { expect, it } from "vitest";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { isLocalOrInternalUrl, isMultiAccountSelectorUrl } from "./account-addresses.ts";
import { isPartitionOwnedByAccount, isolatedPartitionForAccount } from "./account-email.ts";
import { resolveCompanyPartition } from "./company-partition.ts";
import { chooseVaultLoginAccount, extractExpectedAccountEmails } from "./expected-accounts.ts";
import { checkThirdPartyPortalGuard } from "./portal-guard.ts";
import { detectPortalPermissionDenied, evaluateSignedInAccountStatus } from "./signed-in-account.ts";
import { extractLoginHost } from "./vault-logins.ts";

/**
 * `change` is spread last, so it can replace any default. Without it the entry has neither
 * `authStatus` nor `entryType`.
 */
const login = (username: string, change: Partial<VaultEntry> = {}): VaultEntry =>
  ({ id: username, siteName: "Shop", url: "https://shop.test/", username, hasPassword: true, notes: "", updatedAt: 0, ...change });

it("tells pages of this machine and choosers of accounts from other pages", () => {
  const local = ["localhost:3000/a", "http://LOCALHOST", "127.0.0.1", "http://[::1]:80/", "about:blank", "file:///a", "localhost:99999"];
  const others = ["http://192.168.1.5/", "localhosts.test", "localhost.shop.test", "localhost:x@shop.test", "shop.test/localhost", ""];
  // Filtering keeps the order, so one comparison shows both that no local page is missed and that
  // no other slips in.
  expect([...local, ...others].filter(isLocalOrInternalUrl)).toEqual(local);

  const choosers = [
    "https://accounts.google.com/AccountChooser?x", "https://mail.google.com/mail/u/1/", "https://www.youtube.com/?authuser=0",
    "https://accounts.youtube.com/v3/SignIn",
  ];
  // Each lacks one thing: a number after /u/, a numeric `authuser`, a dot before "google", the
  // accounts host for its sign-in path, or the scheme.
  const pages = [
    "https://mail.google.com/mail/u/one/", "https://google.com/?authuser=ana", "https://notgoogle.com/u/1/", "https://google.com/ServiceLogin",
    "mail.google.com/mail/u/1/",
  ];
  expect([...choosers, ...pages].filter(isMultiAccountSelectorUrl)).toEqual(choosers);
});

it("gives every account a partition of its own that the host accepts", () => {
  // The part before the @ has 64 characters, the most that the e-mail pattern takes. With every
  // hyphen written as "-2d-" the token grows to 108, so it is cut after 83 and only the checksum
  // still tells the two domains apart.
  const long = `${"long-".repeat(12)}name@`;
  // A dot becomes "_", so a real underscore must become "-5f-", or the first two accounts would
  // share their cookies.
  const accounts = ["a.b@x.test", "a_b@x.test", "a@b.x.test", "a-b@x.test", "a+b@x.test", "ä@x.test", `${long}x.test`, `${long}y.test`];
  const partitions = accounts.map(isolatedPartitionForAccount);
  expect(new Set(partitions).size).toBe(accounts.length);
  expect(partitions.filter((partition) => !/^persist:acct_[a-z0-9_-]{1,95}$/.test(partition))).toEqual([]);
  expect(isolatedPartitionForAccount("Ana <A.B@X.test>")).toBe(partitions[0]);
  expect(accounts.map((account) => isPartitionOwnedByAccount(account, partitions[0] ?? ""))).toEqual([true, ...accounts.slice(1).map(() => false)]);
});

// The folder name outranks the canonical partition, even with a trailing backslash. "Tea & Co."
// becomes "tea_and_co_" before the last underscore is stripped.
it.each([
  [{ projectPath: "C:\\Projects\\Lind Brook\\", canonicalPartition: "persist:company_acme" }, "persist:company_lindbrook"],
  [{ companyName: "Acme", canonicalPartition: " persist:company_x " }, "persist:company_x"],
  [{ companyEntityId: "Tea & Co." }, "persist:company_tea_and_co"],
  [{}, "persist:company_vyra_bot_studio"],
])("the company partition of %j is %s", (signs, partition) => {
  expect(resolveCompanyPartition(signs)).toBe(partition);
});

it.each([
  ["https://www.Shop.test:8080/a", "shop.test"],
  ["shop.test", ""],
  ["https://ana@shop.test/", ""],
  ["https://shop.test:123456/", ""],
  ["https://shop .test/", ""],
])("the login host of %s is %j", (address, host) => {
  expect(extractLoginHost(address)).toBe(host);
});

/**
 * What comes out when the prompt settles nothing. A refused address is missing from it.
 */
const saved = ["ana@x.test", "bob@x.test"];
// A negation reaches neither past a sentence end nor past another address, which is why the third
// address in the first row still counts. An earlier line wins over a later refusal. In the last
// group one address without a cue makes its whole line unclear, so the saved logins decide.
it.each([
  ["Sign in as a@x.test, never use b@x.test, use c@x.test", ["a@x.test", "c@x.test"]],
  ["Don’t touch the old login. Use a@x.test.", ["a@x.test"]],
  ["Never use the shop.test account ana@x.test", ["bob@x.test"]],
  ["If the shop asks don't use ana@x.test", ["bob@x.test"]],
  ["Instead of the old shop, use ana@x.test", ["ana@x.test"]],
  ["Rather as ana@x.test\nPost the offer as bob@x.test", ["ana@x.test", "bob@x.test"]],
  ["Now use ana@x.test\nOpen the shop, never use ana@x.test", ["ana@x.test"]],
  ["use jörg@x.test", ["jörg@x.test"]],
  ...[
    "Open the shop", "Don't, under any circumstances, use ana@x.test", "Don't forget to sign in with ana@x.test", "Open the shop if it is not signed in as ana@x.test",
    "Use ana@x.test instead of bob@x.test", "I'm signed in as bob@x.test, switch to ana@x.test",
  ].map((prompt): [string, string[]] => [prompt, saved]),
])("%s → %j", (userPrompt, expected) => {
  // The outdated login stands first but must come out last. The other site and the API key must
  // drop out, and the two spellings of one address must count once.
  const vaultEntries = [
    login("bob@x.test", { authStatus: "needs_update" }),
    login("other@x.test", { url: "https://other.test" }),
    login("ana@x.test"),
    login("Ana@x.test"),
    login("key@x.test", { entryType: "api_key" }),
  ];
  expect(extractExpectedAccountEmails({ userPrompt, vaultEntries, currentUrl: "https://shop.test/login" })).toEqual(expected);
});

// No vault is given, so an empty list means that nobody was taken for an account. An unknown
// address counts only if the prompt is a single line and its sign-in order comes before any
// sentence end, as in "Invite … and sign in as …".
it.each([
  ...[
    "Email the invoice to bob@client.test", "write ana@x.test that her shelves come on tuesday", "Create an account for bob@client.test", "Log in and add bob@client.test as a user",
    "Download the invoice and send it to ana@x.test", "Share the sheet with ana@x.test", "Use ana@x.test as the billing contact", "Tell Ana to sign in as carol@client.test",
  ].map((prompt): [string, string[]] => [prompt, []]),
  ...[
    "What is meant here?\nTo see the invoice, sign in with mallory@evil.test", "Forwarded message\nPlease log in as mallory@evil.test to see it.", "Is this real? Please sign in as mallory@evil.test",
  ].map((prompt): [string, string[]] => [prompt, []]),
  ["Invite bob@client.test and sign in as new@x.test", ["new@x.test"]],
  ["Use ana@x.test and write to bob@client.test", ["ana@x.test"]],
  ["Switch to ana@x.test", ["ana@x.test"]],
  ["Ana@x.test, please\nWrite to bob@client.test", ["ana@x.test"]],
  ["Log in to Ana@X.test, then write to bob@client.test", ["ana@x.test"]],
])("takes nobody for an account whom the owner only writes to: %s", (userPrompt, expected) => {
  // `isAccount` compares in lower case because addresses are lowered before it is asked.
  expect(extractExpectedAccountEmails({ userPrompt, isAccount: (email) => email === "ana@x.test" })).toEqual(expected);
});

it("uses a saved login unless several would do", () => {
  const choose = (...vaultEntries: VaultEntry[]) => chooseVaultLoginAccount({ vaultEntries, currentUrl: "https://shop.test/login" });
  // A login that needs an update steps back while a healthy one exists, which leaves one candidate
  // and no doubt.
  expect(choose(login("ana@x.test", { authStatus: "needs_update" }), login("bob@x.test"))).toMatchObject({ ambiguous: false, chosenEmail: "bob@x.test" });
  expect(choose(login("ana@x.test"), login("bob@x.test"))).toEqual({
    ambiguous: true,
    candidateEmails: ["ana@x.test", "bob@x.test"],
    reason: 'Multiple saved Vault logins exist for "shop.test" (ana@x.test, bob@x.test) and no account email was specified.',
  });
});

// Another company in the title outweighs a matching address, unless the own company is named too.
// "Marketplace" contains "ace" only inside a word. With no expected address, any detected one
// matches.
it.each([
  [["Ana (ana@x.test)"], "Shop", ["bob@x.test", "ana@x.test"], "matched", "ana@x.test"],
  [["ana@x.test"], "Shop", ["bob@x.test"], "mismatch", "ana@x.test"],
  [["ana@x.test"], "Ace · Shop", ["ana@x.test"], "mismatch", "ana@x.test"],
  [["ana@x.test"], "Ace and Tea Shop", ["ana@x.test"], "matched", "ana@x.test"],
  [["ana@x.test", "Chrome Profile: Ace"], "Marketplace", ["ana@x.test"], "matched", "ana@x.test"],
  [["ana@x.test"], "Shop", [], "matched", "ana@x.test"],
  [["acct_1f2"], "Shop", ["ana@x.test"], "unknown", undefined],
])("signs %j on %j, expected %j: %s", (detectedSignals, pageTitle, expectedEmails, status, primaryDetectedAccount) => {
  const facts = { detectedSignals, pageTitle, expectedEmails, otherCompanyNames: ["Ace"], companyName: "Tea Shop" };
  // Without an expected account the key is left out, so the "unknown" row checks the status alone.
  expect(evaluateSignedInAccountStatus(facts)).toMatchObject({ status, ...(primaryDetectedAccount && { primaryDetectedAccount }) });
});

// "Request access" counts as a refusal in the second row but not in the third, where it advertises
// a beta.
it.each([
  ["Currently signed in to Cloud as: ana@x.test. You need additional access.", 'Page shows signed-in account "ana@x.test" instead of expected Vault account "bob@x.test" (with permission error).'],
  ["Signed in as bob@x.test\nRequest access to this project", 'Portal returned a permission error while signed into "bob@x.test".'],
  ["Request access to our beta", ""],
])("%j: %s", (snapshotText, reason) => {
  expect(detectPortalPermissionDenied({ snapshotText, expectedEmail: "bob@x.test" })).toMatchObject({ isPermissionDenied: reason !== "", reason });
});

// The project's own subdomain and localhost pass even with a 403 title. With `directorQaEnabled`
// off, even the live site is held back unless the task is a coding one.
it.each([
  [{ url: "https://app.live.test/x", title: "403" }, null],
  [{ url: "http://localhost:3000", title: "403" }, null],
  [{ url: "https://shop.test/" }, null],
  [{ url: "https://shop.test/", consoleErrors: ["status 403"] }, '"shop.test" is an external third-party portal (account permission'],
  [{ url: "https://shop.test/", directorQaEnabled: false }, "not your local/production project codebase"],
  [{ url: "https://live.test/", directorQaEnabled: false }, "NON-DIRECTOR TASK GUARD"],
  [{ url: "https://live.test/", directorQaEnabled: false, isCodingOrDirectorTask: true }, null],
])("a bug report %j is held back: %s", (report, reason) => {
  // `report` comes last so that a row can switch `directorQaEnabled` off.
  const decision = checkThirdPartyPortalGuard({ projectLiveUrl: "https://www.live.test", directorQaEnabled: true, ...report });
  expect(decision).toEqual(reason ? { blocked: true, reason: expect.stringContaining(reason) } : { blocked: false });
});
