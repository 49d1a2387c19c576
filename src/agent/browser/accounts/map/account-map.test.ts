// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import type { AgentTab } from "../../core/contract.ts";
import { isolatedPartitionForAccount } from "../account-email.ts";
import { loadAccountPartitionState, saveAccountPartitionState } from "./account-map.ts";
import { resolvePartitionForAccount } from "./choose-partition.ts";
import { checkPartitionContamination, claimPartitionForObservedAccount, rememberAccountPartition } from "./observed-accounts.ts";

const shared = "persist:company_acme";
/**
 * An ordinary web page on the company's shared partition; the tests change single fields of it to
 * see what stops an account from being noted.
 */
const page = { partition: shared, companyEntityId: "acme", currentUrl: "https://shop.test/" };
const [ana, bob, cid] = ["ana@x.test", "bob@x.test", "cid@x.test"] as const;
const partitionOf = (email: string) => loadAccountPartitionState().emailToPartition[email]?.partition;
/**
 * Fields in `more` replace those before them, so a test can ask on behalf of another company too.
 */
const choose = (email: string, more = {}) =>
  resolvePartitionForAccount({ email, companyEntityId: "acme", defaultCompanyPartition: shared, ...more }).partition;

// The map outlives a test. Without this, an account left over from one would hold the shared
// partition in the next.
beforeEach(() => saveAccountPartitionState({ emailToPartition: {}, primaryEmailByCompany: {} }));

it("gives the company's partition to its first account, and later ones their own", () => {
  // Ana finds the shared partition free and becomes its owner, Bob finds her there and gets his
  // own, and Ana's second request returns what is already noted.
  expect([choose(ana), choose(bob), choose(ana)]).toEqual([shared, isolatedPartitionForAccount(bob), shared]);
  expect(loadAccountPartitionState().primaryEmailByCompany).toEqual({ acme: ana });
  // The flag counts for more than the place where she is known to be.
  expect(choose(ana, { forceIsolatedAcctPartition: true })).toBe(isolatedPartitionForAccount(ana));
  expect(choose(cid, { explicitVaultPartition: "persist:acct_old" })).toBe("persist:acct_old");
});

it("keeps an account out of the pages of another company that it works for", () => {
  const oak = { companyEntityId: "oak", defaultCompanyPartition: "persist:company_oak" };
  // Oak doesn't take over Ana's place at Acme but gives her its own free partition. After that she
  // is the owner at both, so each company gets its own partition back, although the map holds one
  // place per account.
  expect([choose(ana), choose(ana, oak), choose(ana), choose(ana, oak)]).toEqual([shared, "persist:company_oak", shared, "persist:company_oak"]);
});

it("learns from open tabs who has the company's partition", () => {
  const tab = { id: "t", title: "", url: "https://shop.test/", partition: "", signedInAccount: bob } satisfies AgentTab;
  // Bob's sign-in on a local address says nothing about the web accounts of the partition, so it
  // stays free for Ana.
  expect(choose(ana, { activeTabs: [{ ...tab, url: "http://localhost:3000" }] })).toBe(shared);
  // Ana has held the shared partition since the line above, and still has to move: an open tab
  // without a partition counts as on the shared one, and it is meant for Bob even though nobody is
  // signed in there.
  expect(choose(ana, { activeTabs: [{ ...tab, signedInAccount: "", expectedAccount: bob }] })).toBe(isolatedPartitionForAccount(ana));
});

it("never takes a company's partition from its account unless told to", () => {
  expect(rememberAccountPartition({ ...page, email: ana })).toMatchObject({ email: ana, partition: shared, profileLabel: "ana@x" });
  // Ana was noted first. Neither noting Bob nor claiming for him without leave changes that.
  expect(rememberAccountPartition({ ...page, email: bob })).toBeNull();
  expect(claimPartitionForObservedAccount({ ...page, observedEmail: bob })).toEqual({ updated: false, evictedEmails: [] });
  const claim = { ...page, observedEmail: bob, allowEvictCompanyOwner: true };
  expect(claimPartitionForObservedAccount(claim)).toEqual({ updated: true, evictedEmails: [ana] });
  // The evicted account isn't forgotten, but moves to its own partition.
  expect([partitionOf(ana), partitionOf(bob)]).toEqual([isolatedPartitionForAccount(ana), shared]);
  expect(loadAccountPartitionState().primaryEmailByCompany).toEqual({ acme: bob });
  // Bob holds the partition and owns the company's by now, so the same claim has nothing left to
  // do.
  expect(claimPartitionForObservedAccount(claim).updated).toBe(false);

  // Each place replaces one part of a page that would otherwise do: a local address, and two
  // partitions that can't be Cid's.
  const elsewhere = [{ currentUrl: "http://localhost:3000" }, { partition: "persist:director_local" }, { partition: isolatedPartitionForAccount(ana) }];
  expect(elsewhere.map((place) => rememberAccountPartition({ ...page, ...place, email: cid }))).toEqual([null, null, null]);
});

it("finds a foreign account in another one's partition", () => {
  const partition = isolatedPartitionForAccount(ana);
  // Looks at Ana's own partition unless told otherwise.
  const reasonFor = (observedEmail: string, expectedEmail?: string, place = partition) =>
    checkPartitionContamination({ partition: place, observedEmail, expectedEmail }).reason;
  expect(reasonFor(bob)).toBe(`Cookie contamination detected: isolated partition "${partition}" is signed into foreign account "${bob}".`);
  expect(reasonFor(bob, ana)).toContain(`"${bob}" instead of expected owner "${ana}".`);
  expect(reasonFor(ana, bob)).toBe(`Isolated partition "${partition}" is signed into "${ana}" instead of expected "${bob}".`);
  // Nothing is wrong when the expected owner is seen, when nobody is, or when the partition is a
  // shared one, whose accounts may change.
  expect([reasonFor(ana, ana), reasonFor(""), reasonFor(bob, ana, shared)]).toEqual(["", "", ""]);
});

it("reads what it can of a stored map", () => {
  // Complete and valid, so it has to come back unchanged. Of the others, Bob's has an empty
  // address and falls back on its key, but lies in Ana's partition; Cid's lacks all but the
  // partition and gets the rest filled in.
  const entry = { email: ana, partition: shared, profileLabel: "Ana", updatedAt: 5 };
  const emailToPartition = {
    [ana]: entry,
    [bob]: { ...entry, email: "", partition: isolatedPartitionForAccount(ana) },
    [cid]: { partition: shared },
    x: 7,
    local: { ...entry, email: "d@x.test", partition: "persist:director_local" },
  };
  localStorage["daravor_account_partitions_v1"] = JSON.stringify({ emailToPartition, primaryEmailByCompany: { acme: " Ana@x.test", tea: 7 }, partTimes: Date.now() + 1000 });
  // A browser sends this event to other windows, not to the one that writes, so the test sends it
  // itself to have the map read again.
  dispatchEvent(new StorageEvent("storage", { key: "daravor_account_partitions_v1" }));
  const state = loadAccountPartitionState();
  expect(state.emailToPartition).toEqual({ [ana]: entry, [cid]: expect.objectContaining({ email: cid, profileLabel: "cid@x" }) });
  // The address is trimmed and put in lower case, and the number under "tea" is dropped without
  // costing Acme its owner.
  expect(state.primaryEmailByCompany).toEqual({ acme: ana });
});
