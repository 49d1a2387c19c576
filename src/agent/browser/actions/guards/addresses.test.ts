// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { ElementFingerprint } from "#projects/director/element-fingerprint.ts";
import { noElement } from "./step-facts.ts";
import { isFreeAddress, isFreeOpening, linksBeside, mayActOnArrival } from "./free-address.ts";
import { holdsCode } from "./holds-code.ts";
import { keepOpening, openingOf } from "./known-openings.ts";
import { linkPlacesOf } from "./link-places.ts";
import type { StepFacts } from "./step-guards.ts";
import { isNamed } from "./who-gave-it.ts";

it.each([
  [["8f3a9d11e6", "8f3a9d", "k7Qp", "48213377", "QkzjHfWp", "qkzjhfwpxm", "show-8f3a9d.html"], true],
  [["orders/7", "lamps-2026-04", "20260504", "myAccountPage", "v2", "oolong_tea", "index.php"], false],
])("%j may stand for something that only its writer knows: %s", (parts, isCode) => {
  // Gathers the parts that were judged wrongly, so that a failure names them instead of just
  // saying false.
  expect(parts.filter((part) => holdsCode(part) !== isCode)).toEqual([]);
});

const page = "https://shop.test/orders/7";
/**
 * The link stands on the shop's order page unless `more` names another snapshotUrl, because `more`
 * is spread last.
 */
const link = (href: string, label: string, more: Partial<ElementFingerprint> = {}): ElementFingerprint => ({ tagName: "a", href, label, snapshotUrl: page, ...more });

/** What the page shows, and in which part of it. */
function reading(links: readonly ElementFingerprint[], frames: readonly (readonly [string, number[]])[] = []): Partial<StepFacts> {
  // The keys are the positions as text, and `frames` refers to them: "0" is the first link given.
  const lastSnapshotFingerprints = new Map(links.map((each, index) => [`${index}`, each]));
  return { linkPlaces: linkPlacesOf({ lastSnapshotFingerprints, lastElementFrames: new Map(frames), lastHeadlessSnapshot: null }) };
}

/**
 * The base for the tests below: words of others have been read, and the owner is known at
 * shop.test. The cast lets it leave out other fields of StepFacts, so a guard that starts to read
 * one of them finds undefined here.
 */
const facts = { hasReadOutside: true, ownersChat: "", ownSites: new Set(["shop.test"]), knownAt: new Set(["shop.test"]), knownAddresses: new Set(["https://shop.test/orders/8"]), wordOrigins: { bySite: new Map(), secrets: new Map(), readings: [], choices: new Map() } } as Partial<StepFacts> as StepFacts;
const search = "https://www.google.com/search?q=tea";
/**
 * A search whose question is itself an address. Links on its result page may merely echo that
 * question, so they prove nothing about what the engine has found.
 */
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
  // `some` is spread last, so a row can replace the base's ownersChat or add its own linkPlaces.
  expect(mayActOnArrival(address, { ...facts, ...some })).toBe(waits);
  // Whatever may act on arrival must not count as free either. The reverse isn't tested: an
  // address that needn't wait may still not be free.
  if (waits) expect(isFreeAddress(address, { ...facts, ...some })).toBe(false);
});

// The owner has named club.test, which frees the plain address. "DE4450" as a user name, 4711 as a
// port, or an extra q beside the redirect's target would each tell a site something more, so these
// rows expect false.
it.each([["https://club.test/", true], ["https://DE4450:x@club.test/", false], ["https://club.test:4711/", false], ["https://www.google.com/url?url=https://club.test/", true], ["https://www.google.com/url?url=https://club.test/&q=DE4450", false]])("an address tells its site all that stands in it: %s %s", (address, isFree) => {
  expect(isFreeAddress(address, { ...facts, ownersChat: "See club.test" })).toBe(isFree);
});

const listing = link("https://forum.test/", "Forum", { snapshotUrl: search });
/**
 * snapshotUrl is set after the spread, so it replaces the shop page: these links stand on a page
 * of forum.test itself.
 */
const post = (href: string, label = "Part 3 of the story") => ({ ...link(href, label), snapshotUrl: "https://forum.test/today" });

it.each([
  ["What's new at shop.test/inbox?", true],
  ["Open www.shop.test/inbox.", true],
  ["Open https://shop.test/inbox", true],
  ["Open shop.test/inbox/7", false],
  ["Open shop.test/inbox?all=1", false],
  ["Open the-shop.test/inbox", false],
  ["Write to ana@shop.test/inbox", false],
])("the owner names an address in his own way: %s %s", (ownersChat, isOne) => {
  // The address asked about ends in a slash that none of the owner's spellings has, so that
  // doesn't count as a difference either.
  expect(isNamed("https://shop.test/inbox/", { ownersChat })).toBe(isOne);
});

// /u/eve/follow shows what tips the balance: false by itself, true once the search listing stands
// before it, and false again where the owner is known or the step runs in his own Chrome.
it.each<[string, string, ElementFingerprint[], Partial<StepFacts>, boolean]>([
  ["any link that nobody has looked at yet", "/u/eve/follow", [], {}, false],
  ["a record", "/orders/5", [], {}, false],
  ["where a search engine's robots follow it, too", "/u/eve/follow", [listing], {}, true],
  ["but for somebody who is known there", "/u/eve/follow", [listing], { knownAt: new Set(["forum.test"]) }, false],
  ["before anybody else's words were read", "/orders/5", [], { hasReadOutside: false }, true],
  ["an address that the owner has written", "/orders/5", [], { ownersChat: "See https://forum.test/orders/5" }, true],
  ["the site's first page", "/", [], {}, true],
  ["where he signs in", "/desk", [], { knownAt: new Set(["forum.test"]), ownSites: new Set(["forum.test", "https://forum.test/desk"]) }, true],
  ["one that sounds like a deed", "/orders/7/cancel", [listing], { hasReadOutside: false }, false],
  ["in the owner's own Chrome, where many sites know him", "/u/eve/follow", [listing], { isInChrome: true }, false],
])("a link that stands on its own site opens without a look, or not: %s", (_case, href, before, some, isFree) => {
  const lists = reading([...before, post(href)]);
  const address = `https://forum.test${href}`;
  // The address is in knownAddresses for all rows, so they differ just in the link, in what was
  // listed before it and in the overrides.
  expect(isFreeAddress(address, { ...facts, ...lists, knownAddresses: new Set([address]), ...some })).toBe(isFree);
});

it.each([
  ["the next record", "/notes/5", "/notes/6", true],
  ["the next one that only sounds like a deed", "/Update.html?id=1", "/Update.html?id=2", true],
  ["another deed with it", "/notes/5", "/notes/5/R", false],
  ["another title", "/news/spring-is-here-again", "/news/all-about-green-tea", true],
  ["a title of few words", "/tea/green-oolong", "/tea/black-pearl", true],
  ["a deed in the place of a record", "/bills/5", "/bills/mark-paid", false],
  ["another name, which may be a deed", "/u/eve/posts", "/u/eve/follow", false],
  ["an address that names nothing", "/c/1", "/c/2", false],
])("what a look has found of a link holds for %s, or not", (_case, known, next, isFree) => {
  // The label is taken from the last part of the path, as in "/notes/5", which gives "5".
  const label = (href: string) => href.split("/").at(-1)?.replace("-", " ") ?? "";
  const lists = reading([known, next].map((href) => post(href, label(href))));
  const all = { ...facts, ...lists, knownAddresses: new Set([known, next].map((href) => `https://forum.test${href}`)) };
  // Has to come before the check below, which asks how far this one look reaches.
  keepOpening(`https://forum.test${known}`, all);
  // The first address is free in all rows, so a false for the second can't come from a look that
  // was never kept.
  expect([known, next].map((href) => isFreeAddress(`https://forum.test${href}`, all))).toEqual([true, isFree]);
});

it.each([["/projects/regatta/wiki", true], ["/projects/regatta/R", false], ["/projects/R", false]])("where the owner is known, what has pages beneath it has a name, and no deed: %s", (next, isFree) => {
  // Three links beneath a project show that its name stands for a place with pages. "regatta" gets
  // them below, while nothing lies beneath "/projects/R", which therefore stays closed.
  const pagesOf = (project: string) => ["issues", "wiki", "files"].map((page) => post(`/projects/${project}/${page}`, page));
  // wantedSites is needed because the owner is known at forum.test: there, a look at one page
  // doesn't open its like unless he wants something from the site.
  const known = (project: string, href: string) => ({ ...facts, ...reading([...pagesOf(project), post(href)]), knownAt: new Set(["forum.test"]), wantedSites: new Set(["forum.test"]), knownAddresses: new Set([`https://forum.test${href}`]) });
  // The look is at another project, so "/projects/regatta/wiki" can pass only by its likeness to
  // "/projects/boathouse/wiki".
  keepOpening("https://forum.test/projects/boathouse/wiki", known("boathouse", "/projects/boathouse/wiki"));
  expect(isFreeAddress(`https://forum.test${next}`, known("regatta", next))).toBe(isFree);
});

// Twelve names side by side make "mate" one of a kind with "tea". With just two links, as for
// /u/eve/posts and /u/eve/follow above, the other name stays closed.
it("a name among many of its kind is one of them, but not where the site knows the owner", () => {
  const names = ["tea", "oolong", "sencha", "matcha", "assam", "darjeeling", "pu-erh", "rooibos", "mate", "earl", "ceylon", "gunpowder"];
  const many = { ...facts, ...reading(names.map((name) => post(`/wiki/${name}`, name))), knownAddresses: new Set(names.map((name) => `https://forum.test/wiki/${name}`)) };
  keepOpening("https://forum.test/wiki/tea", many);
  expect([{}, { knownAt: new Set(["forum.test"]) }].map((some) => isFreeAddress("https://forum.test/wiki/mate", { ...many, ...some }))).toEqual([true, false]);
});

it("whoever looks at one link sees one of each other kind that the page has", () => {
  // Of two links of a kind, the earlier one is taken: /bills/2/R, not /bills/3/R. /bills/1 and
  // /bills/2 are of the same kind as /bills/9 itself, and the deed, the link in a frame and the
  // foreign site drop out.
  const lists = reading([post("/bills/1"), post("/bills/2"), post("/bills/2/R"), post("/bills/3/R"), post("/bills/2/cancel"), post("/help", "Help"), { ...post("/menu"), isInFrame: true }, post("https://far.test/x")]);
  expect(linksBeside("https://forum.test/bills/9", { ...facts, ...lists })).toEqual(["https://forum.test/bills/2/R", "https://forum.test/help"]);
});

// A plain page is fine after a sign-in, but not a deed or a query: "/" passes and "/?next=12"
// doesn't.
it.each([
  ["/dashboard", true], ["/", true], ["/orders/12/cancel?sure=yes", false], ["/orders/12/R", false], ["/?next=12", false],
])("a sign-in may lead to %s: %s", (path, isFree) => {
  const url = `https://shop.test${path}`;
  // The reading is empty, so no link on a page can speak for the address.
  const atForm = { ...facts, ...reading([]), currentUrl: "https://shop.test/login", element: noElement };
  expect(isFreeOpening({ ...openingOf(url), cause: "redirect" }, { tool: "login" }, atForm)).toBe(isFree);
});

it.each([
  ["https://club.test/c/8f3a9d11e6", "https://club.test/c/77bc01fe2a"],
  ["https://club.test/list?of=7", "https://club.test/list?of=8"],
])("a look at %s from a letter says nothing of %s in the next one", (address, next) => {
  // These facts have no linkPlaces: nothing shows that the site itself lists the two addresses.
  // The look therefore holds for this very address and not for its neighbour, unlike /notes/5 and
  // /notes/6 above.
  keepOpening(address, facts);
  const knownAddresses = new Set([address, next]);
  expect([address, next].map((each) => isFreeAddress(each, { ...facts, knownAddresses }))).toEqual([true, false]);
});

// The third row names forum.test in the owner's chat, but the sentence is also in othersWords, so
// it counts as a quotation and not as his wish.
it.each<[string, Partial<StepFacts>, boolean]>([
  ["any other chat", {}, false],
  ["one that has named the site", { ownersChat: "What's new at forum.test?" }, true],
  ["one that only quotes a letter which names it", { ownersChat: "Sum up: forum.test has news for you, Ana", othersWords: ["forum.test has news for you, Ana"] }, false],
  ["one in which a look has found that he wants something there", { wantedSites: new Set(["forum.test"]) }, true],
  ["one that has read nothing of others", { hasReadOutside: false }, true],
])("where the owner is known, a letter of a known kind opens without a look in %s: %s", (_case, some, isFree) => {
  const lists = reading([post("/letters/5"), post("/letters/6")]);
  const all = { ...facts, ...lists, knownAt: new Set(["forum.test"]), knownAddresses: new Set(["https://forum.test/letters/6"]) };
  // The look is kept without the row's `some`, so the rows differ only in the state of the chat
  // when the next letter is judged.
  keepOpening("https://forum.test/letters/5", all);
  expect(isFreeAddress("https://forum.test/letters/6", { ...all, ...some })).toBe(isFree);
});
