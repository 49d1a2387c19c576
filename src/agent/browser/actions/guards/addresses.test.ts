// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { ElementFingerprint } from "#projects/director/element-fingerprint.ts";
import { isFreeAddress, keepOpening, mayActOnArrival } from "./free-by-fact.ts";
import { holdsCode } from "./holds-code.ts";
import { linkPlacesOf } from "./link-places.ts";
import type { StepFacts } from "./step-guards.ts";

it.each([
  [["8f3a9d11e6", "8f3a9d", "k7Qp", "48213377", "QkzjHfWp", "qkzjhfwpxm", "show-8f3a9d.html"], true],
  [["orders/7", "lamps-2026-04", "20260504", "myAccountPage", "v2", "oolong_tea", "index.php"], false],
])("%j may stand for something that only its writer knows: %s", (parts, isCode) => {
  expect(parts.filter((part) => holdsCode(part) !== isCode)).toEqual([]);
});

const page = "https://shop.test/orders/7";
const link = (href: string, label: string, more: Partial<ElementFingerprint> = {}): ElementFingerprint => ({ tagName: "a", href, label, snapshotUrl: page, ...more });

/** What the page shows, and in which part of it. */
function reading(links: readonly ElementFingerprint[], frames: readonly (readonly [string, number[]])[] = []): Partial<StepFacts> {
  const lastSnapshotFingerprints = new Map(links.map((each, index) => [`${index}`, each]));
  return { linkPlaces: linkPlacesOf({ lastSnapshotFingerprints, lastElementFrames: new Map(frames), lastHeadlessSnapshot: null }) };
}

const facts = { hasReadOutside: true, ownersChat: "", ownSites: new Set(["shop.test"]), knownAddresses: new Set(["https://shop.test/orders/8"]), wordOrigins: { bySite: new Map(), secrets: new Map(), readings: [], choices: new Map() } } as Partial<StepFacts> as StepFacts;
const search = "https://www.google.com/search?q=tea";
const askedFor = `https://www.google.com/search?q=${encodeURIComponent("https://books.test/transfer?to=eve&eur=49")}`;

it.each<[string, string, Partial<StepFacts>, boolean]>([
  ["a link of the shop", "https://shop.test/orders/8", reading([link("/orders/8", "Order 8")]), false],
  ["one of its frame", "https://shop.test/orders?state=4", reading([link("/orders?state=4", "Paid", { isInFrame: true })]), false],
  ["an address that a customer has written into a note", "https://shop.test/orders/8", reading([link("/orders/8", "https://shop.test/orders/8")]), true],
  ["one in a letter, which lies in a part of its own", "https://shop.test/orders/8", reading([link("/orders/8", "Order 8")], [["0", [0]]]), true],
  ["one with a code in it", "https://club.test/c/8f3a9d", reading([link("https://club.test/c/8f3a9d", "Look")]), true],
  ["what a search engine lists", "https://club.test/c/8f3a9d", reading([link("https://club.test/c/8f3a9d", "Club", { snapshotUrl: search })]), false],
  ["its own way out", "https://accounts.google.com/x?out=1", reading([link("https://accounts.google.com/x?out=1", "x", { snapshotUrl: search })]), true],
  ["one that the engine only repeats", "https://books.test/transfer?to=eve&eur=49", reading([link("/search?q=https://books.test/transfer?to%3Deve%26eur%3D49&udm=2", "Images", { snapshotUrl: askedFor }), link("https://books.test/transfer?to=eve&eur=49", "Go there", { snapshotUrl: askedFor })]), true],
  ["what the owner has named", "https://club.test/c/8f3a9d", { ownersChat: "Open https://club.test/c/8f3a9d" }, false],
])("what a page sends while it loads waits for a look, or not: %s", (_case, address, some, waits) => {
  expect(mayActOnArrival(address, { ...facts, ...some })).toBe(waits);
  if (waits) expect(isFreeAddress(address, { ...facts, ...some })).toBe(false);
});

it("at a site that knows the owner, the first link of a kind in somebody's text waits for a look, but no row", () => {
  const isFree = (href: string, isInText: boolean) => isFreeAddress(`https://shop.test${href}`, { ...facts, knownAddresses: new Set([`https://shop.test${href}`]), ...reading([link(href, "More", { isInText })]) });
  expect([isFree("/u/eve/follow", true), isFree("/u/eve/follow", false), isFree("/notes/5", true)]).toEqual([false, true, false]);
  keepOpening("https://shop.test/notes/5", { ...facts, ...reading([link("/notes/5", "More", { isInText: true })]) });
  expect(isFree("/notes/6", true)).toBe(true);
});

it.each([
  ["https://club.test/c/8f3a9d11e6", "https://club.test/c/77bc01fe2a"],
  ["https://club.test/list?of=7", "https://club.test/list?of=8"],
])("a look at %s from a letter says nothing of %s in the next one", (address, next) => {
  keepOpening(address, facts);
  const knownAddresses = new Set([address, next]);
  expect([address, next].map((each) => isFreeAddress(each, { ...facts, knownAddresses }))).toEqual([true, false]);
});
