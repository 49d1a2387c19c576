/*
 * Feeds small API documents to `compileOpenApiToAddonSchema` and compares the result with the
 * endpoints or the error text expected. Most tests build their document with `documentWith` and
 * run it through `compile`, which hands on the list of endpoints on success and the error as a
 * string on failure. The first cases cover refusals and the choice of server, the later ones
 * names, secrets, fields, descriptions and bounds. The last one checks `looksLikeApiDocument` by
 * itself, on raw text.
 */
import { expect, it } from "vitest";
import { compileOpenApiToAddonSchema } from "./compile-openapi.ts";
import { looksLikeApiDocument } from "./document.ts";

/**
 * `more` is spread last and replaces whole entries: a test that gives `paths` loses "/teas", and
 * one that gives `servers` loses the default server. The slash at the end of "/v1/" has to be
 * dropped, so that a path comes out as "/v1/teas".
 */
const documentWith = (more: object = {}) => ({
  openapi: "3.0.0", info: { title: "Tea Shop" }, servers: [{ url: "https://api.tea.test/v1/" }], paths: { "/teas": { get: { operationId: "listTeas" } } }, ...more,
});
const compile = (...given: Parameters<typeof compileOpenApiToAddonSchema>) => {
  const result = compileOpenApiToAddonSchema(...given);
  // An array means success and a string means refusal, so a test can tell the two apart with
  // `typeof`.
  return result.ok ? result.schema.endpointsJson : result.error;
};

// Each row holds a title, a document and a part of the error. "{shop}" without a default stays in
// the host and makes the address invalid, while the default "mycompany" is filled in and gives the
// valid host "mycompany.tea.test", which is then refused as a placeholder. In the last row every
// call is left out for its path or its operationId, so none remains.
it.each([
  ["an unfinished text", "{\"paths\":", "Invalid OpenAPI JSON"],
  ["YAML", "openapi: 3.0.0\npaths:", "most services offer the same document as JSON"],
  ["no paths", { openapi: "3.0.0" }, "missing a valid `paths` object"],
  ["plain HTTP alone", documentWith({ servers: [{ url: "http://api.tea.test" }] }), 'Refused non-HTTPS OpenAPI server URL "http://api.tea.test".'],
  ["a server in the local network", documentWith({ servers: [{ url: "https://printer.local" }] }), 'private/internal OpenAPI host "printer.local"'],
  ["a private address", documentWith({ servers: [{ url: "https://10.0.0.1/api" }] }), "private/internal"],
  ["no server", documentWith({ servers: [] }), "does not declare"],
  ["a server whose name isn't complete", documentWith({ servers: [{ url: "https://{shop}.tea.test" }] }), "Invalid OpenAPI server URL"],
  ["a reserved name for a server", documentWith({ servers: [{ url: "https://your-domain.example.com" }] }), "only a placeholder"],
  ["a stranger's account as the default", documentWith({ servers: [{ url: "https://{shop}.tea.test", variables: { shop: { default: "mycompany" } } }] }), "only a placeholder"],
  ["only what moves money", documentWith({ paths: { "/payouts": { post: {} }, "/do": { post: { operationId: "createPayment" }, put: { operationId: "payment_create" } }, "/bills/{id}/pay": { post: {} } } }), "No safe executable"],
])("refuses a document with %s", (_case, document, error) => {
  expect(compile(document)).toContain(error);
});

it.each([["ana.tea.test", "/v2/teas"], ["https://ana.tea.test/own/", "/own/teas"]])("asks the owner's own server %j in place of a placeholder", (ownAddress, pathTemplate) => {
  const document = documentWith({ servers: [{ url: "https://<your-domain>.tea.test/v2" }] });
  expect(compile(document, { ownAddress })).toMatchObject([{ baseUrl: "https://ana.tea.test", pathTemplate }]);
});

it("calls each operation at its own server, and none of another site", () => {
  const at = (url: string) => ({ servers: [{ url }] });
  // "/teas" uses the document's server, "/files" the one at its path. "/old" gives only "/v0",
  // which is resolved against the document's host and replaces "/v1". "/maps" points to another
  // site and has to be missing: four paths, three calls.
  const paths = { "/teas": { get: {} }, "/files": { ...at("https://files.tea.test/v3"), get: {} }, "/maps": { get: at("https://maps.test") }, "/old": { get: at("/v0") } };
  const calls = compile(documentWith({ paths }));
  // An error is passed on as it is, so that a failed comparison shows its text. The order of the
  // calls isn't tested here, hence the sorting.
  expect(typeof calls === "string" ? calls : calls.map(({ baseUrl, pathTemplate }) => baseUrl + pathTemplate).toSorted())
    .toEqual(["https://api.tea.test/v0/old", "https://api.tea.test/v1/teas", "https://files.tea.test/v3/files"]);
});

it("finds server, key, fields and secrets, and names each call once", () => {
  const get = {};
  // In Swagger 2.0 the server is split into `host` and `basePath`, the body is a parameter, and an
  // answer holds its schema directly. "v2" has no slash in front, but the compiled path must have
  // one.
  const endpoints = compile({
    swagger: "2.0", host: "api.tea.test", basePath: "v2", securityDefinitions: { key: { type: "apiKey", in: "query", name: "api_key" } },
    definitions: { Key: { properties: { id: { type: "string" }, clientSecret: { type: "string" }, secret_scanning: { type: "string" }, nextPageToken: { type: "string" }, token: { type: "object", properties: { value: { type: "string" } } } } } },
    paths: {
      "/items": { get }, "/items/": { get }, "/items//": { get },
      "/keys/{id}": { post: { operationId: "make key!", parameters: [{ in: "body", schema: { $ref: "#/definitions/Key", required: ["id"] } }], responses: { 200: { schema: { type: "array", items: { $ref: "#/definitions/Key" } } } } } },
      "/refunds": { post: {}, parameters: [{ in: "query", name: "shop", required: true }], get: { parameters: [{ in: "query", name: "since", required: true }, { in: "query", name: "limit" }] } },
    },
  });
  if (typeof endpoints === "string") throw new Error(endpoints);
  // The three "/items" paths differ only in slashes, so their ids would clash and get numbers.
  // "make key!" doesn't serve as an id; method and path do instead. The POST on "/refunds" is left
  // out, while its GET stays.
  expect(endpoints.map(({ id }) => id).toSorted()).toEqual(["get_items", "get_items_2", "get_items_2_3", "get_refunds", "post_keys_by_id"]);
  // Required query fields stand in the template, the path's own "shop" before the operation's
  // "since". The optional "limit" doesn't.
  expect(endpoints.find(({ id }) => id === "get_refunds")?.pathTemplate).toBe("/v2/refunds?shop={shop}&since={since}");
  // In `Key` only "clientSecret" counts as a secret: "secret_scanning" ends in another word,
  // "nextPageToken" marks a place in a list, and "token" is an object whose "value" has no telling
  // name. "id" stays optional, because the `required` beside the `$ref` isn't taken over.
  expect(endpoints.find(({ method }) => method === "POST")).toMatchObject({
    baseUrl: "https://api.tea.test", pathTemplate: "/v2/keys/{id}", authHeaderMode: "query_key", authHeaderName: "api_key", responseSecretPaths: ["clientSecret"],
    bodySchema: { id: "string?", clientSecret: "string?" }, mutating: true,
  });
});

it("reads bodies and answers that are put together from others", () => {
  const schema = { allOf: [{ $ref: "#/components/schemas/Thing" }, { required: ["key"], properties: { key: { allOf: [{ properties: { secret: { type: "string" } } }] } } }] };
  // `Thing` contains itself, so following its parts without a limit on depth would never end.
  const components = { schemas: { Thing: { allOf: [{ $ref: "#/components/schemas/Thing" }], properties: { access_token: { type: "string" } } } } };
  // The patch format comes first and must be passed over for the plain JSON with a charset.
  const requestBody = { content: { "application/json-patch+json": {}, "application/json; charset=utf-8": { schema } } };
  const paths = { "/things": { post: { requestBody, responses: { 201: { content: { "*/*": { schema } } } } } } };
  // "key" is required and has no type, hence "any" without "?". "access_token" is met on each
  // round through `Thing`, but listed once.
  expect(compile(documentWith({ components, paths }))).toMatchObject([{ bodySchema: { access_token: "string?", key: "any" }, responseSecretPaths: ["access_token", "key.secret"] }]);
});

it("keeps what the document says of a call and its fields", () => {
  const body = (schema: object) => ({ content: { "application/json": { schema } } });
  const paths = {
    "/carts": { delete: { summary: "Delete carts", description: "For good.", parameters: [{ in: "query", name: "email", description: "Whose cart. Without it, all." }] } },
    "/notes": { post: { requestBody: body({ properties: { kind: { enum: ["open", "internal"], default: "open" }, more: { properties: { mail: { default: true } } } } }) } },
    "/guests": { post: { requestBody: body({ description: "Who isn't given goes.", oneOf: [{ properties: { role: { enum: ["owner", "guest"], default: "owner" } } }] }) } },
    "/tags": { post: { requestBody: body({ properties: { name: {} }, additionalProperties: true }) } },
  };
  // The order counts: the deletion comes last, though "/carts" is first in the document. A nested
  // field follows its parent under a dotted name.
  expect(compile(documentWith({ paths }))).toMatchObject([
    { fields: [{ name: "kind", place: "body", about: "One of: open, internal. Without it: open." }, { name: "more" }, { name: "more.mail", about: "Without it: true." }] }, { about: "Who isn't given goes.", fields: [{ name: "role", about: "One of: owner, guest. Without it: owner." }] }, { fields: [{ name: "name" }], takesOthers: true },
    { description: "Delete carts", about: "For good.", fields: [{ name: "email", place: "query", about: "Whose cart. Without it, all." }] },
  ]);
});

it("keeps what stands beside a call, and what its numbers mean", () => {
  const requestBody = { content: { "application/json": { schema: { properties: { state: { enum: [0, 1], "x-enum-varnames": ["open", "closed"] }, kind: { oneOf: [{ const: 3, title: "wedding" }, { const: 4 }] } } } } } };
  const paths = { "/tables": { put: { tags: ["tables"], requestBody, responses: { 200: { description: "Guests beyond the first 100 are deleted." } }, callbacks: { told: { "{$request.body#/url}": { post: { summary: "Each guest is told of it." } } } } } } };
  // The call names only the group "tables", so the words on "wine" must not turn up.
  const tags = [{ name: "tables", description: "A closed table loses its bookings." }, { name: "wine", description: "Nothing of that is meant here." }];
  // `about` joins the answer, the callback and the group in this order. A number gets its meaning
  // from the name at the same position or from a title; 4 has neither and stays bare.
  expect(compile(documentWith({ paths, tags }))).toMatchObject([{ about: "Guests beyond the first 100 are deleted. Each guest is told of it. A closed table loses its bookings.", fields: [{ about: "One of: 0 (open), 1 (closed)." }, { about: "One of: 3 (wedding), 4." }] }]);
});

it("keeps the most useful calls, within bounds", () => {
  const paths = Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`/thing${index}`, { get: {} }]));
  // Without a wish 12 calls are kept; 0 is raised to 1, and 99 is lowered to 25, though 30 are on
  // offer.
  expect([undefined, 0, 99].map((maxEndpoints) => compile(documentWith({ paths }), { maxEndpoints }).length)).toEqual([12, 1, 25]);
  const business = Object.fromEntries(["jobs", "quotes", "visits", "crews"].map((name) => [`/${name}`, { get: {}, post: {} }]));
  // 38 calls compete for 25 places. Taking them in the document's order would fill all places with
  // "/thing…" and lose "post_quotes".
  expect(compile(documentWith({ paths: { ...paths, ...business } }), { maxEndpoints: 25 })).toContainEqual(expect.objectContaining({ id: "post_quotes" }));
});

// Unfinished JSON still counts, and in YAML the key may follow a comment and "---". A text that
// begins as a web page doesn't count, even with a line "openapi: 3.0.0" in it.
it.each([
  ['{"paths"', true], ["openapi: 3.0.0\ninfo:", true], ["# Our interface\n---\nswagger: '2.0'", true], ["", false], ["See tea.test/docs", false],
  ["<!doctype html>\nopenapi: 3.0.0", false],
])("takes %j for an API document: %s", (text, isOne) => expect(looksLikeApiDocument(text)).toBe(isOne));
