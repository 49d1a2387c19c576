// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { noElement } from "../guards/step-facts.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { fetchesChoices, fetchesOpened, keepChoices, looksUpTyped } from "./shown-fetches.ts";

/**
 * Together with `sent` this passes: the page has turned from "/admin" to "/admin/orders/open",
 * which lies beneath the link's "/admin/orders". Most cases below change one detail of that.
 */
const link = { ...noElement, use: "link" as const, button: "Orders", address: "http://shop.test/admin/orders" };
/**
 * Counts as a row only because its text has more than three words. With "Freigeben" in its place,
 * the same turn to "/admin/8" is refused.
 */
const row = { ...noElement, button: "8 Clara Winter clara@winter.test Potsdam" };
const facts = {
  currentUrl: "http://shop.test/admin", element: link, hasReadOutside: true, ownersChat: "", knownAddresses: new Set(), wordOrigins: { bySite: new Map(), secrets: new Map(), readings: [], choices: new Map() },
} as Partial<StepFacts> as StepFacts;
const sent: HeldRequest = { id: 1, method: "GET", url: "http://shop.test/api/rows?of=orders", body: "", cause: "script", page: "http://shop.test/admin/orders/open", wasRefused: false };

// "/admin/8" leaves "8" behind the folder "/admin/", which is the name of a record.
// "/admin/8/ship" leaves "8/ship", which is not, so even the long row doesn't free it.
it.each<[string, Partial<HeldRequest>, boolean, Partial<StepFacts>?]>([
  ["what a link shows", {}, true],
  ["the page in front anew", { url: "http://shop.test/admin", page: "http://shop.test/admin" }, true],
  ["the record that a row opens", { page: "http://shop.test/admin/8" }, true, { element: row }],
  ["the same behind a button", { page: "http://shop.test/admin/8" }, false, { element: { ...row, button: "Freigeben" } }],
  ["a row that leads elsewhere", { page: "http://shop.test/admin/8/ship" }, false, { element: row }],
  ["a page that a link has not turned", { page: "http://shop.test/admin" }, false],
  ["a page that has turned elsewhere", { page: "http://shop.test/confirm" }, false],
  ["what a button does", {}, false, { element: { ...link, use: "other" } }],
  ["a link that sounds like a deed", {}, false, { element: { ...link, button: "Approve" } }],
  ["an address that does", { url: "http://shop.test/api/orders/5/cancel" }, false],
  ["a write", { method: "POST" }, false],
  ["another site", { url: "http://far.test/rows" }, false],
  ["a header that says what is done", { headers: "x-method: refund" }, false],
  ["what was refused", { wasRefused: true }, false],
])("a page may fetch what was opened, and no more: %s", (_case, more, isFree, some) => {
  expect(fetchesOpened({ ...sent, ...more }, { ...facts, ...some })).toBe(isFree);
});

/**
 * The words of this path may stand beside the field's name: "admin.customer" still counts as the
 * name of "Customer", since "admin" occurs here.
 */
const inForm = "http://shop.test/admin/orders/create";

// In the first case "size=10" and "page=1" pass as page numbers and the empty values say nothing,
// so "/lists/orders/any-field" is what gets compared. "id=7" is as short, but names a record.
it.each<[string, string, boolean, tool?: string]>([
  ["by its own name", "/lists/orders/customer?id=&size=10&_q=&page=1", true],
  ["with another record", "/lists/1cfd46306ff96f60/customer?page=1", false],
  ["with what somebody wants to know", "/lists/orders/customer?_q=eve", false],
  ["with what the owner has named", "/lists/orders/open/customer?_q=Ana", true],
  ["with a record", "/lists/orders/customer?id=7", false],
  ["and what was chosen", "/rows/admin.customer/1cfd46306ff96f60", true],
  ["and do something with that", "/rows/customer/1cfd46306ff96f60/ship", false],
  ["by another name", "/orders/follow", false],
  ["which is only pressed", "/lists/orders/customer", false, "click"],
])("a field that offers a choice may fetch its list as another one did: %s", (_case, path, isFree, tool = "select") => {
  const fetches = (name: string, run: typeof fetchesChoices | typeof keepChoices) => {
    const element = { ...noElement, label: `${name}*` };
    // Puts the field's own name into the address, so that "Customer" and "Bike" ask at different
    // addresses that come down to the same one.
    return run({ ...sent, url: `http://shop.test${path.replace("customer", name.toLowerCase())}`, page: inForm }, { tool, text: "Ana" }, { ...facts, ownersChat: "For Ana", element });
  };
  // A list of candidates may be a vote.
  const isFirstFree = fetches("Customer", fetchesChoices);
  // Must run between the two questions: what is kept for "Bike" is all that may turn the answer
  // for "Customer". Nothing here clears it afterwards, so a further case that should pass needs a
  // path of its own.
  fetches("Bike", keepChoices);
  expect([isFirstFree, fetches("Customer", fetchesChoices)]).toEqual([false, isFree]);
});

it.each<[string, string, boolean, tool?: string]>([
  ["", "/people?delim=,&term=ben@mail", true],
  [", and name a record", "/tickets/5/people?term=ben@mail", false],
  [", and say more", "/people?term=ben@mail&as=admin", false],
  [", but not another text", "/people?term=eve", false],
  [", but no button may", "/people?term=ben@mail", false, "click"],
])("a field may look up what is typed%s", (_case, path, isFree, tool = "type") => {
  // What was typed is read from the facts; the action only tells which kind of step it is.
  expect(looksUpTyped({ ...sent, url: `http://shop.test${path}` }, { tool }, { ...facts, typedText: "ben@mail.test" })).toBe(isFree);
});
