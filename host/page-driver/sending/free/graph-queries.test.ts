import { expect, test } from "vitest";
import { isGraphQuery } from "./graph-queries.ts";

test.each<[query: unknown, isFree: boolean]>([
  [{ operationName: "GetOrders", variables: { take: 10 }, query: 'query GetOrders($take: Int, $state: String = "mutation {") { orders(take: $take, do: "cancel") { ...Order } }\nfragment Order on Order { id }' }, true],
  [[{ query: "{ me { id } }" }, { query: "query { orders { id } }" }], true],
  [[{ query: "{ me { id } }" }, { query: "mutation { close(id: 7) { id } }" }], false],
  [{ operationName: "B", query: "query A { me { id } } mutation B { close(id: 7) { id } }" }, false],
  [{ query: "# query\nmutation { close(id: 7) { id } }" }, false],
  [{ query: "query { cancelOrder(id: 7) { id } }" }, false],
  [{ query: "query { stock { ...Stock } }\nfragment Stock on Stock { outOfStockThreshold }" }, true],
  [{ query: "query { ...All }\nfragment All on Query { ...Rest }\nfragment Rest on Query { cancelOrder(id: 7) { id } }" }, false],
  [{ query: "subscription { orders { id } }" }, false],
  [{ query: "tea" }, false],
  [{ query: "{ me { id } }", pay: 400 }, false],
  [{ id: "9c1f", variables: {} }, false],
])("%o only asks: %s", (query, isFree) => {
  expect(isGraphQuery({ url: "https://shop.test/graphql?v=2", body: JSON.stringify(query) })).toBe(isFree);
});

test.each([
  ["?query=mutation{close(id:7){id}}", {}],
  ["?extensions={}", {}],
  ["", { "X-HTTP-Method-Override": "DELETE" }],
])("what the address or a header asks for goes before the content: %s %o", (search, headers) => {
  expect(isGraphQuery({ url: `https://shop.test/graphql${search}`, headers, body: JSON.stringify({ query: "{ me { id } }" }) })).toBe(false);
});
