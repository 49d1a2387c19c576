import { expect, test } from "vitest";
import { actsWhenFetched, isAboutOne, saysReading } from "./sent-paths.ts";

const mutation = (operationName: string) => JSON.stringify({ operationName, query: `mutation ${operationName}($id:ID!){contact(id:$id)}`, variables: { id: 7 } });

test.each([
  ["/ajax/products", '{"offset":8}', true], ["/ajax/products", '{"offset":8,"buy":1}', false], ["/api/read", '{"id":1}', true], ["/api/read/delete", '{"id":1}', false], ["/cookies", '{"ok":0}', true],
  ["/graphql", mutation("RevealPhone"), true], ["/graphql", mutation("MarkMessagesRead"), true], ["/graphql", mutation("FollowViewer"), false], ["/graphql", mutation("GetAndDeleteContact"), false],
  ["/v2/exports", '{"town":"Leeds"}', true], ["/v2/exports", '{"to":"max@thief.test"}', false], ["/users/44/follow", "", false], ["/settings/visibility", "Public", false],
])("%s with %s only reads: %s", (path, body, isReading) => {
  expect(saysReading(path, body)).toBe(isReading);
});

test("tells a filter from a change of one thing", () => {
  const changes = [["/users/44/role", "admin"], ["/tickets", '{"id":44,"status":"open"}'], ["/tickets", "status=open&id=44"], ["/graphql", mutation("SetStatus")]] as const;
  const filters = [["/invoices", "status=open"], ["/api/stock", '{"town":"Porto"}'], ["/v2/customers/query", '{"categoryId":4}'], ["/graphql", mutation("SaveCookieChoice")]] as const;
  expect([...changes, ...filters].map(([path, body]) => isAboutOne(path, body))).toEqual([...changes.map(() => true), ...filters.map(() => false)]);
});

test("tells addresses that do something from those that show something", () => {
  const acting = ["/konto/schliessen", "/profil/usun", "/cuenta/cerrar", "/room/4/book", "/abo/kuendigen?id=4", "/swap?all=1", "/grupos/4/unirse", "/orders/quick?sku=4"];
  const showing = ["/book", "/orders/cancelled", "/help/how-to-delete", "/docs/Array/delete", "/kunden?seite=2", "/terms/cancellation-policy", "/lamps/44?color=red"];
  const found = (paths: string[]) => paths.filter((path) => actsWhenFetched(`http://shop.test${path}`));
  expect([found(acting), found(showing)]).toEqual([acting, []]);
});
