/*
 * Runs the operations of `backupFamily` against a GraphQL server in memory, and checks the answers
 * and the files they leave. `connect` ties it together: each request goes to the test's own
 * `answer` first, and to the server only where that gives undefined. What is saved in the vault is
 * collected in `saved`, and the next look at the credentials reads it from there. Each test has a
 * temporary folder of its own, which is removed afterwards.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sqlite from "node-sqlite3-wasm";
import { afterEach, beforeEach, expect, it } from "vitest";
import { credentialIdOf } from "#common/connectors/credential-id.ts";
import type { BackupOperations } from "#common/operations/connector-operations.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { graphqlServer, pageOf } from "../../../tests/world/services/graphql-server.ts";
import type { PageWindow } from "../../operations/operation-family.ts";
import { TooMuchAsked, type Ask } from "../ask-service.ts";
import { backupFamily } from "./backup-family.ts";

let folder: string;
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), "backup-"))));
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * `nodes` and `pageInfo` are what `asList` looks for in a list, and `totalCount` makes it a
 * counted one.
 */
const paged = (entry: string) => ({ nodes: `[${entry}!]!`, pageInfo: "PageInfo!", totalCount: "Int!" });
/**
 * Both kinds of `Note` have a `message`, but only one of them may be null. GraphQL doesn't let
 * these two be selected under one name, which is why the first test expects `FileNote_message`.
 */
const types = {
  Query: { clients: "ClientConnection!", quotes: "QuoteConnection!", users: "UserConnection!", client: "Client", quote: "Quote" },
  PageInfo: { hasNextPage: "Boolean!", endCursor: "String" },
  ClientConnection: paged("Client"), QuoteConnection: paged("Quote"), UserConnection: paged("User"), LineItemConnection: paged("LineItem"), NoteConnection: paged("Note"),
  Client: { id: "ID!", name: "String", createdAt: "Date", balance: "Float", address: "Address", notes: "NoteConnection!" },
  Address: { city: "String", country: "Country" }, Country: { code: "String" },
  Note: ["ClientNote", "FileNote"], ClientNote: { message: "String!" }, FileNote: { message: "String", url: "String" },
  Quote: { id: "ID!", createdAt: "Date", client: "Client", lineItems: "LineItemConnection!" },
  LineItem: { name: "String!", taxes: "[Tax!]!", files: "FileConnection!" }, Tax: { id: "ID!", rate: "Float" }, FileConnection: paged("File"), File: { url: "String" }, User: { id: "ID!", name: "String" },
};
const notes = pageOf([{ __typename: "ClientNote", message: "Ring twice 🌳" }, { __typename: "FileNote", message: null, url: "https://files.test/1" }]);
/**
 * At 50 a page these take three pages, of 50, 50 and 20.
 */
const clients = Array.from({ length: 120 }, (_, index) => ({
  id: `C${index}`, name: `Client ${index}`, createdAt: "2019-05-01T08:00:00Z", address: { city: "Austin", country: { code: "US" } }, notes,
  // Fails for every client, so it has to end up among the withheld fields and not as a problem of
  // the list.
  balance: () => {
    throw new Error("Hidden from this app.");
  },
}));
/**
 * One quote lies before the range that a later test asks for, the other within it. Item 3 alone
 * has eight files, so that a list inside a list inside a quote is checked too.
 */
const quotes = [2023, 2025].map((year) => ({ id: `Q${year}`, createdAt: `${year}-03-01T08:00:00Z`, client: clients[7], lineItems: pageOf(Array.from({ length: 70 }, (_, index) => ({ name: `Item ${index}`, taxes: [{ id: "T1", rate: 0.19 }], files: pageOf(Array.from({ length: index === 3 ? 8 : 1 }, () => ({ url: `/${index}.jpg` }))) }))) }));
const account = {
  clients: pageOf(clients), quotes: pageOf(quotes), users: pageOf([{ id: "U1", name: "Ana" }]), quote: ({ id }: { id?: unknown }) => quotes.find((quote) => quote.id === id),
};

/** Jobber, with one saved key. */
function connect(password: string, { root = account, answer = () => undefined }: { root?: object; answer?: (request: Parameters<Ask>[1], at: number) => Awaited<ReturnType<Ask>> | undefined } = {}) {
  const server = graphqlServer(types, { ...root });
  const saved: Partial<VaultEntry>[] = [];
  let count = 0;
  // `at` counts from 0, so 1 is the second request. As this is async, an error thrown by `answer`
  // becomes a rejection, as from a real call. The server reads the body as JSON, so a test that
  // renews a key has to answer that form itself.
  const ask: Ask = async (_name, request) => answer(request, count++) ?? { status: 200, data: server((JSON.parse(request.body) as { query: string }).query) };
  const entry: VaultEntry = { id: credentialIdOf("shop", "jobber"), siteName: "Jobber", url: "https://secure.getjobber.com", username: "", notes: "", updatedAt: 0, hasPassword: true, companyName: "Ana's Shop" };
  // An empty password stands for a vault without an entry. The last saved change lies over the
  // entry, so a key renewed once is the one read next.
  const vault = { vaultList: async () => (password ? [entry] : []), vaultGetCredentials: async () => ({ ...entry, password, ...saved.at(-1) }), vaultSave: async (change: Partial<VaultEntry>) => (saved.push(change), []) };
  return { operations: backupFamily(vault, folder, ask)({} as PageWindow) as BackupOperations, saved };
}

const run = { runId: "run", workspaceId: "shop" };

it("keeps all that the service lists, to the last page, as JSON and as tables", async () => {
  const { summaryMarkdown, manifest, ...answer } = await connect("token-of-ana").operations.jobberFullBackupExecute(run);
  expect(answer).toEqual({ ok: true });
  // 120 clients, 2 quotes and 1 user make 123. A field withheld from all entries doesn't keep
  // `allPagesSwept` from being true.
  expect(manifest).toMatchObject({
    allPagesSwept: true, totalRecordsAcrossAllTables: 123, withheldFields: ["clients.balance"],
    entities: { clients: { total: 120, expectedUiTotal: 120 }, quotes: { total: 2 }, users: { total: 1 } },
  });
  const at = manifest?.latestDirectory ?? "";
  expect(summaryMarkdown).toContain(`Saved 123 records of Jobber in ${at}`);
  const read = (name: string) => JSON.parse(readFileSync(join(at, name), "utf8")) as Record<string, unknown>[];
  expect(read("manifest.json")).toEqual(manifest);
  // The last client shows that the last page was read. `notes` is a plain array here, without
  // `nodes` around it, and `balance` is missing altogether.
  expect(read("clients.json").at(-1)).toEqual({
    id: "C119", name: "Client 119", createdAt: "2019-05-01T08:00:00Z", address: { city: "Austin", country: { code: "US" } },
    notes: [{ __typename: "ClientNote", message: "Ring twice 🌳" }, { __typename: "FileNote", FileNote_message: null, url: "https://files.test/1" }],
  });
  // `objectContaining` can look at the length and single places of an array, so item 69, the last
  // of 70, and the eight files of item 3 are checked without writing out the rest.
  expect(read("quotes.json")[1]).toMatchObject({ client: { id: "C7" }, lineItems: expect.objectContaining({ length: 70, 69: { name: "Item 69", taxes: [{ id: "T1", rate: 0.19 }], files: [{ url: "/69.jpg" }] }, 3: expect.objectContaining({ files: expect.objectContaining({ length: 8 }) as unknown }) as unknown }) as unknown });
  const database = new sqlite.Database(join(at, "records.sqlite"));
  expect(database.all("SELECT name FROM clients WHERE id = 'C64'")).toEqual([{ name: "Client 64" }]);
  database.close();
});

it("keeps the records of a time, with all clients", async () => {
  const { manifest } = await connect("token-of-ana").operations.jobberFullBackupExecute({ ...run, dateRangeStart: "2025-01-01", dateRangeEnd: "2026-12-31" });
  // The clients were created in 2019, outside the range, and are kept since other records refer to
  // them. Of the quotes only the one from 2025 remains.
  expect(manifest?.entities).toMatchObject({ clients: { total: 120 }, quotes: { total: 1 } });
});

it("asks for less, and later, where the service wants that", async () => {
  // With 50 wanted the wait comes to 100 ms, raised to the least of 500. With 5000 wanted, more
  // than the maximum of 100, `untilAllowed` throws `TooMuchAsked` instead of waiting.
  const throttled = (wanted: number) => ({ status: 200, data: { errors: [{ message: "Throttled", extensions: { code: "THROTTLED" } }], extensions: { cost: { requestedQueryCost: wanted, throttleStatus: { maximumAvailable: 100, currentlyAvailable: 0, restoreRate: 500 } } } } });
  const { operations } = connect("token-of-ana", {
    // The second request is throttled once, while it still learns the schema. Pages of 50 and of
    // 17 clients are refused each time, so the list gets through only at another size.
    answer: ({ body }, at) => (at === 1 ? throttled(50) : /clients\(first: (?:50|17)\b/.test(body) ? throttled(5000) : undefined),
  });
  expect(await operations.jobberFullBackupExecute(run)).toMatchObject({ ok: true, manifest: { totalRecordsAcrossAllTables: 123 } });
});

it("asks again, for less, what failed once, and leaves out only what one record doesn't tell", async () => {
  // Its error has a path, so `graphqlOf` doesn't throw but gives it back as a withheld field, with
  // null in place of the list.
  const trouble = { status: 200, data: { data: { clients: null }, errors: [{ message: "Internal server error", path: ["clients"] }] } };
  // Remembers what has failed once. `seen.size !== seen.add(x).size` holds only the first time for
  // each `x`, as the left side is read before `x` is added.
  const seen = new Set<unknown>();
  const some = clients.map((client, index) => ({
    ...client, balance: 5,
    address: () => {
      // Client 70 fails each time, client 20 only at the first attempt.
      if (index === 70 || (index === 20 && seen.size !== seen.add(index).size)) throw new Error("Internal server error");
      return client.address;
    },
  }));
  const { operations } = connect("token-of-ana", {
    root: { ...account, clients: pageOf(some) },
    answer({ body }) {
      // The body is JSON, so the quote before the cursor is escaped: `.{1,3}` leaves room for
      // that.
      if (/clients\(first: 50, after: .{1,3}100/.test(body) && seen.size !== seen.add("list").size) return trouble;
      // Thrown for every such request, so `graphqlOf` passes it on after its second attempt, and
      // the quotes have to be asked for in smaller pages.
      if (/quotes\(first: 50/.test(body)) throw new TooMuchAsked("The answer is too long.");
      return undefined;
    },
  });
  const { ok, manifest } = await operations.jobberFullBackupExecute(run);
  expect(ok).toBe(false);
  expect(manifest).toMatchObject({ withheldFields: [], entities: { clients: { total: 120, problem: 'Some of them lack "address": Internal server error' }, quotes: { total: 2 } } });
  const kept = JSON.parse(readFileSync(join(manifest?.latestDirectory ?? "", "clients.json"), "utf8")) as { address?: unknown }[];
  // Gives the places of the clients without an address. Client 20 isn't among them, as asking
  // again helped.
  expect(kept.flatMap(({ address }, index) => (address ? [] : index))).toEqual([70]);
});

it("calls nothing complete that isn't", async () => {
  // The quotes claim to be 9 but end after 2, and the users can't be read at all. Neither may keep
  // the clients from being saved.
  const root = {
    ...account, quotes: () => ({ nodes: quotes, totalCount: 9, pageInfo: { hasNextPage: false } }),
    users: () => {
      throw new Error("This app may not read users.");
    },
  };
  const { ok, summaryMarkdown, manifest } = await connect("token-of-ana", { root }).operations.jobberFullBackupExecute(run);
  expect([ok, manifest?.allPagesSwept]).toEqual([false, false]);
  expect(manifest?.entities).toMatchObject({ clients: { total: 120 }, quotes: { problem: "Only 2 of 9 were told." }, users: { total: 0, problem: "This app may not read users." } });
  expect(summaryMarkdown).toMatch(/^Not all could be read/);
});

// The rows fail at different points: no entry in the vault, a refusal within an answer, a refusal
// by status, and a renewal that brings no token. The two keys without colons can't be renewed, so
// they come back unchanged and count as refused.
it.each([
  ["without a key", "", undefined, "There is no key for Jobber."],
  ["with one that is no key", "odd-token", { status: 200, data: { errors: [{ message: "Log in", extensions: { code: "UNAUTHENTICATED" } }] } }, "doesn't accept the saved key"],
  ["with an old key", "old-token", { status: 401, data: {} }, "doesn't accept the saved key"],
  ["with one that can't be renewed", "id:secret:old", { status: 400, data: { error: "invalid_grant" } }, "doesn't renew the saved key"],
])("asks for a sign-in %s, and leaves no files", async (_case, key, answer, reason) => {
  const { operations } = connect(key, { answer: () => answer });
  expect(await operations.jobberFullBackupExecute(run)).toEqual({ ok: false, requiresLogin: true, summaryMarkdown: expect.stringMatching(`^Sign-in required.*${reason}`) as string });
  // The archive is opened only once the schema was read, which none of these keys gets to.
  expect(readdirSync(folder)).toEqual([]);
});

it("knows a wrong token before it is saved, and whose a right one is", async () => {
  const root = { ...account, account: { name: "Ana's Gardens" } };
  expect(await connect("", { root }).operations.jobberTryKey({ key: "token-of-ana" })).toEqual({ isRefused: false, account: "Ana's Gardens", problem: "", key: "token-of-ana" });
  expect(await connect("", { answer: () => ({ status: 401, data: {} }) }).operations.jobberTryKey({ key: "no-token" })).toMatchObject({ isRefused: true });
});

it("renews a key that holds for an hour, also on the way, and keeps what renews it next", async () => {
  const asked: (string | undefined)[] = [];
  const next: Record<string, string> = { first: "second", second: "third" };
  const { operations, saved } = connect("id:secret:first", {
    answer({ address, headers, body }) {
      asked.push(headers["authorization"]);
      // Empty for the GraphQL requests, whose body is no form.
      const renewal = new URLSearchParams(body).get("refresh_token") ?? "";
      if (address.pathname === "/api/oauth/token") return { status: 200, data: { access_token: `token-${next[renewal]}`, refresh_token: next[renewal] } };
      // From the sixth request on, renewals counted, the second token is refused. The vault holds
      // `id:secret:second` by then, which renews to the third.
      return asked.length > 5 && headers["authorization"] === "Bearer token-second" ? { status: 401, data: {} } : undefined;
    },
  });
  expect(await operations.jobberFullBackupExecute(run)).toMatchObject({ ok: true });
  // The undefined one comes from the renewals, which carry no `authorization`.
  expect(new Set(asked)).toEqual(new Set([undefined, "Bearer token-second", "Bearer token-third"]));
  // The arrays have to be equally long, so this also shows that the key was saved exactly twice.
  expect(saved).toMatchObject([{ password: "id:secret:second", companyName: "Ana's Shop" }, { password: "id:secret:third" }]);
});

it("keeps nothing of a backup that was stopped", async () => {
  const { operations } = connect("token-of-ana", {
    answer({ body }) {
      // Stops in the midst of a request, when a list is being read and the archive is already
      // open. The request itself is still answered, and the run has to notice afterwards.
      if (body.includes("after:")) void operations.jobberFullBackupStop(run);
      return undefined;
    },
  });
  expect(await operations.jobberFullBackupExecute(run)).toEqual({ ok: false, summaryMarkdown: "The backup was stopped, and nothing of it was kept." });
  expect(readdirSync(folder)).toEqual([]);
});
