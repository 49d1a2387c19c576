/*
 * Checks the functions that turn a page's paths and answers into general facts: words of the app
 * stay, while names, numbers and other values become `:id` or a type. The tests go from single
 * paths to lists of links, then to the fields of an answer, and last to the entities that
 * `findEntities` makes of those fields.
 */
import { expect, test } from "vitest";
import { describeFields } from "./describe-fields.ts";
import { findEntities } from "./find-entities.ts";
import { findRoutes } from "./find-routes.ts";
import { generalPath } from "./general-path.ts";

// Pairs of a path and its general form. Below `products`, `blue-chair` becomes `:id` but `new`
// stays, so not every word after a collection counts as a value.
test.each([
  ["/api/v2/orders/4711/lines", "/api/v2/orders/:id/lines"],
  ["/customers/ana-smith/orders", "/customers/:id/orders"],
  ["/users/me", "/users/me"],
  ["/u/ana", "/u/:id"],
  ["/products/new", "/products/new"],
  ["/products/blue-chair", "/products/:id"],
  ["/settings/team", "/settings/team"],
  ["/reset/a8f3c2d1", "/reset/:id"],
  ["/mail/ana%40shop.test", "/mail/:id"],
  ["/", "/"],
])("%s becomes %s", (path, general) => {
  expect(generalPath(path)).toBe(general);
});

test("routes keep the words of the menu, and those of the content only where they can't be a name", () => {
  const menu = ["/how-it-works", "/products/chairs"].map((path) => ({ path, isInMenu: true }));
  const content = ["/products/chairs", "/products/blue-chair", "/ana-smith", "/cart"].map((path) => ({ path, isInMenu: false }));
  // `/products/chairs` stays because the menu has it, and comes once although the content repeats
  // it. `/ana-smith` stands only in the content and becomes `/:id`.
  expect(findRoutes([...menu, ...content])).toEqual(["/how-it-works", "/products/chairs", "/products/:id", "/:id", "/cart"]);
});

test("an answer gives its fields and types, and no value, also where values are keys", () => {
  const person = { email: "ana@shop.test", since: "2024-05-01" };
  const answer = {
    total: 2, orders: [{ id: 1, note: null, customer: person }, { id: 2, note: "Call Ana" }],
    byMail: { "ana@shop.test": 3 }, staff: { ana: person, bob: person, cleo: person }, tags: ["vip"], next: null,
  };
  // Items of a list are merged: `note` is null in the first order and text in the second, which
  // gives `string`. The three people under `staff` fall together under `:id`, and `next`, with
  // nothing but null, stays `null`.
  expect(describeFields(answer)).toEqual({
    total: "number", "orders[].id": "number", "orders[].note": "string", "orders[].customer.email": "string", "orders[].customer.since": "date",
    "byMail.:id": "number", "staff.:id.email": "string", "staff.:id.since": "date", "tags[]": "string", next: "null",
  });
  // A bare text has no field that could be named.
  expect(describeFields("Ana")).toEqual({});
});

test.each([
  ["/api/orders", { total: 1, data: [{ id: 1, lines: [{ sku: "a" }] }] }, { orders: { id: "number", lines: "list" }, lines: { sku: "string" } }],
  ["/api/customers/:id", { data: { name: "Ana", address: { city: "Kiel" } } }, { customers: { name: "string", address: "object" } }],
  ["/graphql", { data: { tickets: { nodes: [{ title: "Help" }] } } }, { tickets: { title: "string" } }],
  ["/api/me", { name: "Ana", teams: [{ role: "admin" }] }, { me: { name: "string", teams: "list" }, teams: { role: "string" } }],
])("%s tells of its things", (path, answer, things) => {
  const entities = findEntities(path, describeFields(answer));
  // Compared by name, so the order in which entities are found doesn't matter.
  expect(Object.fromEntries(entities.map(({ name, fields }) => [name, fields]))).toEqual(things);
});
