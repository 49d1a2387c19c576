/*
 * Checks with tables of paths, bodies and addresses how two judgments fall: whether what is sent
 * only reads, and whether merely fetching an address does something.
 */
import { expect, test } from "vitest";
import { actsWhenFetched, saysReading } from "./sent-paths.ts";

const mutation = (operationName: string) => JSON.stringify({ operationName, query: `mutation ${operationName}($id:ID!){contact(id:$id)}`, variables: { id: 7 } });

// A changing word in the path decides before any reading word, so "/api/read/delete" fails.
// "/ajax/products" has neither, so its fields decide: "offset" is a place in a list, "buy" isn't.
test.each([
  ["/ajax/products", '{"offset":8}', true], ["/ajax/products", '{"offset":8,"buy":1}', false], ["/api/read", '{"id":1}', true], ["/api/read/delete", '{"id":1}', false], ["/one-click", '{"id":1}', false], ["/api/clicks", '{"id":1}', true],
  ["/graphql", mutation("GetPhone"), false],
  ["/v2/exports", '{"town":"Leeds"}', true], ["/v2/exports", '{"to":"max@thief.test"}', false], ["/users/44/follow", "", false], ["/settings/visibility", "Public", false],
])("%s with %s only reads: %s", (path, body, isReading) => {
  expect(saysReading(path, body)).toBe(isReading);
});

test("tells addresses that do something from those that show something", () => {
  const acting = ["/konto/schliessen", "/profil/usun", "/cuenta/cerrar", "/room/4/book", "/abo/kuendigen?id=4", "/swap?all=1", "/grupos/4/unirse", "/orders/quick?sku=4"];
  const showing = ["/book", "/orders/cancelled", "/help/how-to-delete", "/docs/Array/delete", "/kunden?seite=2", "/terms/cancellation-policy", "/lamps/44?color=red"];
  const found = (paths: string[]) => paths.filter((path) => actsWhenFetched(`http://shop.test${path}`));
  // Comparing whole lists makes a failure name the address that was missed or wrongly found.
  expect([found(acting), found(showing)]).toEqual([acting, []]);
});
