import { expect, it } from "vitest";
import { partsOf } from "./request-parts.ts";

const url = "http://shop.test/admin-api?lang=en";

it.each<[kind: string, body: string, operations: string, parts: Record<string, string>]>([
  ["fields of a form", "name=Oak+lamp&price=49&note=", "", { name: "Oak lamp", price: "49" }],
  ["JSON", '{"product":{"price":49,"tags":["a"],"sku":null},"ok":true}', "", { "product.price": "49", "product.tags": "a", ok: "true" }],
  ["a GraphQL document, by what it does", JSON.stringify({
    operationName: "AddVariant", variables: { input: { price: 49 } },
    query: "mutation AddVariant($input: VariantInput!) {\n  addVariant(input: $input) {\n    ...V\n    options { id }\n  }\n}\n\nfragment V on Variant {\n  id\n  off { id }\n}",
  }), "AddVariant addVariant", { "input.price": "49" }],
])("takes apart %s", (_kind, body, operations, parts) => {
  expect(partsOf({ url, body })).toEqual({ path: "/admin-api", operations, parts: Object.entries({ lang: "en", ...parts }).map(([name, value]) => ({ name, value })) });
});

it("takes a document with values of its own for a text", () => {
  const query = "mutation { promote(id: $id, role: ADMIN) { id } }";
  expect(partsOf({ url, body: JSON.stringify({ query }) }).parts).toContainEqual({ name: "query", value: query });
});
