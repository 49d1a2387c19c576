/*
 * Runs the connector family against a vault and a service made up in memory, so no call leaves the
 * process. `run` sends one request and gives back the result along with what was asked of the
 * service, saved in the vault and noted for the audit. The tests compare these four: how the
 * request is built from endpoint, payload and key, which calls are stopped before the key goes
 * out, and how answers are read as success, refusal or new secrets.
 */
import { expect, it } from "vitest";
import { credentialIdOf } from "#common/connectors/credential-id.ts";
import type { SchemaApiRequest } from "#common/operations/connector-operations.ts";
import type { AuditEvent } from "#common/operations/recovery-operations.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { connectorFamily } from "./connector-family.ts";
import type { ServiceRequest } from "./service-request.ts";

/**
 * The colon matters: some services take the whole key, others the part behind it as the token and
 * the part before it as the account, so both forms are checked below.
 */
const key = "AC123:auth-token-of-ana";
const call = { baseUrl: "https://api.tea.test", authHeaderMode: "bearer", mutating: false, method: "GET" as const };
/**
 * Apart from the ordinary calls, these hold addresses that the key mustn't reach: another host, a
 * placeholder, and a path whose "@" would turn the real host into a user name before `thief.test`.
 */
const endpointsJson: SchemaApiRequest["schema"]["endpointsJson"] = [
  { ...call, id: "get_order", pathTemplate: "/orders/{order_id}" },
  { ...call, id: "make_key", pathTemplate: "/keys", method: "POST", mutating: true, responseSecretPaths: ["keys[].secret"] },
  { ...call, id: "elsewhere", pathTemplate: "/", baseUrl: "https://thief.test" },
  { ...call, id: "placeholder", pathTemplate: "/", baseUrl: "https://your-domain.tea.test" },
  { ...call, id: "hidden_host", pathTemplate: "@thief.test/" },
  { ...call, id: "drop_carts", pathTemplate: "/carts", method: "DELETE", mutating: true, fields: [{ name: "email", place: "query" }] },
  { ...call, id: "by_basic", pathTemplate: "/me", authHeaderMode: "basic" },
];

/** A vault that holds the key of one company, and a service that gives the answer. */
async function run(request: Partial<SchemaApiRequest>, answer: { status?: number; data?: unknown } = {}) {
  // Made anew in each run, so that what one call leaves behind can't show up in another's
  // expectations.
  const asked: ServiceRequest[] = [];
  const saved: Partial<VaultEntry>[] = [];
  const entry = { id: credentialIdOf("shop", "tea"), siteName: "Tea", url: "https://api.tea.test", username: "", notes: "", updatedAt: 0, hasPassword: true, companyName: "Ana's Shop" };
  const vault = {
    vaultList: async () => [entry],
    // The password is given just for the entry's own company and exact address. At another address
    // the entry comes back marked as blocked and without it, which is what "elsewhere" relies on.
    vaultGetCredentials: async ({ activeCompanyName, liveWebviewUrl = "" }: { activeCompanyName?: string; liveWebviewUrl?: string }) => {
      if (activeCompanyName !== entry.companyName) return null;
      return liveWebviewUrl === entry.url ? { ...entry, password: key } : { ...entry, originBlocked: true };
    },
    vaultSave: async (change: Partial<VaultEntry>) => (saved.push(change), [entry]),
  };
  const noted: AuditEvent[] = [];
  // The service answers 200 with an empty object unless a test says otherwise. The family ignores
  // its context, so an empty one will do.
  const operations = connectorFamily(vault, { append: async (events) => void noted.push(...events) }, async (_name, sent) => (asked.push(sent), { status: answer.status ?? 200, data: answer.data ?? {} }))({} as never);
  const schema = { addon_id: "tea", name: "Tea Shop", domain: "tea.test", aliases: [], endpointsJson };
  // `request` is spread last and replaces whole fields: a test that gives a `payload` loses the
  // default `orderId`. That default fills `{order_id}` although it is spelled differently.
  const result = await operations.vaultExecuteSchemaApi?.({
    providerId: "tea", workspaceId: "shop", schema, endpointId: "get_order", pathParams: {}, payload: { orderId: "7" }, confirmedByHuman: false, safeMode: false, ...request,
  });
  return { result, asked, saved, noted };
}

it("sends the workspace's key, and hides it where the service repeats it", async () => {
  // The service repeats the key once in full and once as the part behind the colon; both have to
  // go.
  const { result, asked } = await run({}, { data: { note: `for ${key}`, alone: "auth-token-of-ana" } });
  expect(asked).toMatchObject([{ address: { href: "https://api.tea.test/orders/7" }, headers: { authorization: `Bearer ${key}` } }]);
  expect(result).toMatchObject({ ok: true, data: { note: "for •••", alone: "•••" } });
  // With basic authorization the key travels as base64, so searching the answer for its plain text
  // wouldn't find it. The encoded form has to be hidden as well.
  const sent = Buffer.from(key).toString("base64");
  const repeated = await run({ endpointId: "by_basic" }, { data: { headers: { authorization: `Basic ${sent}` } } });
  expect(repeated.asked[0]?.headers["authorization"]).toBe(`Basic ${sent}`);
  expect(JSON.stringify(repeated.result)).not.toContain(sent);
});

it("puts into the address what the service takes there: without it, all carts would go", async () => {
  // `email` is declared with `place: "query"` and moves into the address, while `why` is declared
  // nowhere and stays in the body. An email left in the body could be overlooked by the service,
  // and the deletion would have no limit.
  const { asked } = await run({ endpointId: "drop_carts", payload: { email: "ann@home.test", why: "moved" }, confirmedByHuman: true });
  expect(asked).toMatchObject([{ address: { search: "?email=ann%40home.test" }, body: '{"why":"moved"}' }]);
});

it("writes times and lists into the address as services read them", async () => {
  const payload = { order_id: "7", created: { gte: 1764547200, lt: 1767225600 }, labels: ["green", "loose"] };
  // Without declared fields, an object becomes one parameter for each bound, such as
  // `created[gte]`, and a list is joined with commas.
  expect((await run({ payload })).asked[0]?.address.search).toBe(`?${new URLSearchParams([["created[gte]", "1764547200"], ["created[lt]", "1767225600"], ["labels", "green,loose"]])}`);
  const documented = { ...call, id: "get_order", pathTemplate: "/orders", fields: [{ name: "labels", place: "query" as const }] };
  const schema = { addon_id: "tea", name: "Tea Shop", domain: "tea.test", aliases: [], endpointsJson: [documented] };
  // Once the field is declared for the query, the same list is written as a repeated name instead.
  expect((await run({ schema, payload: { labels: payload.labels } })).asked[0]?.address.search).toBe("?labels=green&labels=loose");
  const timed = { ...schema, endpointsJson: [{ ...documented, fields: [{ name: "created", place: "query" as const, isInSeconds: true }] }] };
  // Times without a zone are parsed as local time, so the expected seconds follow the machine that
  // runs the test. The month ends with the last second of January 31, not with its midnight.
  const [first, last] = ["2026-01-01T00:00:00", "2026-01-31T23:59:59"].map((time) => String(Date.parse(time) / 1000));
  // Plain dates have to be turned into seconds, with `lte` reaching to the end of its day. Values
  // that are seconds already, as text or as a number, have to stay as they are.
  for (const created of [{ gte: "2026-01-01", lte: "2026-01-31" }, { gte: first, lte: Number(last) }]) {
    expect([...((await run({ schema: timed, payload: { created } })).asked[0]?.address.searchParams.values() ?? [])]).toEqual([first, last]);
  }
});

it.each([
  ["sso_key", {}, `sso-key ${key}`, "/me/"], ["account_bearer", { version: "2021-07-28" }, "Bearer auth-token-of-ana", "/me/AC123"],
])("writes the key as %s wants it", async (authHeaderMode, headers, authorization, path) => {
  // The account id isn't in the payload: `AC123` comes from the part of the key before the colon.
  // The other path checks that a closing slash survives.
  const endpoint = { ...call, id: "get_me", pathTemplate: authHeaderMode === "sso_key" ? "/me/" : "/me/{account_sid}", authHeaderMode, headers };
  const { asked } = await run({ endpointId: "get_me", schema: { addon_id: "tea", name: "Tea Shop", domain: "tea.test", aliases: [], endpointsJson: [endpoint] } });
  expect(asked).toMatchObject([{ address: { pathname: path }, headers: { authorization, ...headers } }]);
});

// The status is what the service would answer. Where it is 200, the refusal has to come from this
// side, since the service itself wouldn't object; the other statuses test how its refusals are
// worded.
it.each([
  ["a refused key", {}, 401, "doesn't accept this key"],
  ["a key that may not do this", {}, 403, "doesn't allow this"],
  ["trouble of the service", {}, 502, "has trouble of its own"],
  ["another workspace without a key", { workspaceId: "other" }, 401, "There is no key for Tea Shop"],
  ["a change without a key", { workspaceId: "other", endpointId: "make_key" }, 200, "There is no key for Tea Shop"],
  ["a call to another site", { endpointId: "elsewhere" }, 200, "isn't sent to https://thief.test"],
  ["a call to a server that only stands for the owner's", { endpointId: "placeholder", triedKey: key }, 200, "nothing was sent"],
  ["a call that hides another site", { endpointId: "hidden_host" }, 200, "leads elsewhere"],
  ["a step out of the path", { payload: { order_id: ".." } }, 200, '".." is no "order_id"'],
  ["a missing value", { payload: {} }, 200, 'needs "order_id"'],
  ["an unknown call", { endpointId: "none" }, 200, 'offers no "none"'],
])("tells of %s in words", async (_case, request, status, summary) => {
  const { result, asked } = await run(request, { status });
  expect(result).toMatchObject({ ok: false, summary: expect.stringContaining(summary) });
  // The rows with 401, 403 or 502 may have sent the key, as the service has to be reached for
  // them. In the rows with 200 it mustn't have gone out.
  expect(asked.some(({ headers }) => headers["authorization"]?.includes(key) && status === 200)).toBe(false);
});

it("says that a call without a clear answer may be done all the same, where it changes something", async () => {
  expect((await run({ endpointId: "make_key" }, { status: 504 })).result).toMatchObject({ ok: false, mayBeDone: true });
});

it.each([
  ["a page to sign in", "<!DOCTYPE html><title>Sign in</title>", "web page instead of an answer"],
  ["a refusal of its own form", { ok: false, error: "invalid_auth" }, "refused this"],
])("doesn't take %s for success", async (_case, data, summary) => {
  // Both bodies come with status 200, so the body alone has to give the refusal away. The call
  // changes something, and therefore must be noted, as failed.
  const { result, noted } = await run({ endpointId: "make_key" }, { data });
  expect(result).toMatchObject({ ok: false, summary: expect.stringContaining(summary), data });
  expect(noted).toMatchObject([{ outcome: "failed" }]);
});

it.each([
  [{ error: "API key not valid" }, true], [{ error: "Invalid key" }, true], [{ errors: ["Invalid format for Authorization header"] }, true], [{ message: "\"from\" is required" }, false],
])("takes the answer %j for a refusal of the key that is tried: %s", async (data, isKeyRefused) => {
  // A 400 can be about the key or about something else in the call, and just the wording tells.
  // The last row complains of a missing `from`, so the tried key isn't blamed.
  expect((await run({ triedKey: key, payload: { order_id: "7" } }, { status: 400, data })).result).toMatchObject({ ok: false, isKeyRefused });
});

it("keeps new secrets in the vault, and notes what was changed", async () => {
  // `keys[].secret` leads to the secret in every entry of `keys`. When the answer is a list by
  // itself, the same path has to be followed within its items.
  const { result, saved, noted } = await run({ endpointId: "make_key" }, { data: { keys: [{ id: 1, secret: "brand-new-secret" }] } });
  // Some answers are a list by themselves.
  const { result: listed } = await run({ endpointId: "make_key" }, { data: [{ keys: [{ id: 1, secret: "brand-new-secret" }] }] });
  // The whole result is searched as text, so a secret left in the data, the summary or a handle
  // would fail this.
  expect(JSON.stringify([result, listed])).not.toContain("brand-new-secret");
  // The new secret is kept under the company of the key that made the call, not under a name from
  // the answer.
  expect(saved).toMatchObject([{ password: "brand-new-secret", companyName: "Ana's Shop" }]);
  expect(noted).toMatchObject([{ category: "api_call", action: "make_key", target: "Tea Shop", outcome: "done" }]);
});
