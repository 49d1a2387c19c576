/*
 * Turns an OpenAPI or Swagger document, given as text or already parsed, into an add-on schema.
 * Operations are listed from its paths, parted into safe ones and ones that seem to move money,
 * named, and built into scored endpoints. The best safe ones, up to a limit, become the calls of
 * the schema; the others, money-moving ones included, are only mentioned in short under
 * `otherCalls`. A document without usable paths, server or safe calls gives `ok: false` with the
 * reason.
 */
import { isRecord } from "#common/is-record.ts";
import { publicSite } from "#common/net/public-site.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { oneLine } from "#common/text/one-line.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { slugOf } from "#common/text/slug-of.ts";
import type { AddonEndpoint, AddonSchema, OtherCall } from "#knowledge/addons/addon-types.ts";
import { describeMeaning } from "../official-api/describe-calls.ts";
import { namesPayment } from "../official-api/request-guard.ts";
import { detectAuthMode, type AuthMode } from "./auth-mode.ts";
import { explainUnreadable, nodeIn, textIn, type DocumentNode } from "./document.ts";
import { describeAround, describeBody, describeFields, findSecretPaths, requiredInQuery } from "./schema-fields.ts";
import { findServerAddress, type ServerAddress } from "./server-address.ts";

export interface CompileOptions {
  maxEndpoints?: number | undefined;
  /** Where the document came from. */
  fallbackOrigin?: string | undefined;
  /** The server that the owner has named, in place of the document's. */
  ownAddress?: string | undefined;
  name?: string | undefined;
  domain?: string | undefined;
  addonId?: string | undefined;
  category?: string | undefined;
  oauthPortalUrl?: string | undefined;
}

export type CompileResult =
  | { ok: true; schema: AddonSchema; endpointCount: number; skippedDisbursementCount: number }
  | { ok: false; error: string; endpointCount: 0; skippedDisbursementCount: number };

const methods = ["get", "post", "put", "patch", "delete"];
/** What matters often stands at the end of a long description. */
const longestAbout = { head: 700, tail: 700 };
const usualEndpoints = 12;
const mostEndpoints = 25;
const mostOthers = 500;
const aboutOther = { head: 200, tail: 150 };
/**
 * Tested against path, id and summary together; a match adds 10 to the score once, however many
 * words match.
 */
const usefulWord = /\b(?:key|token|domain|project|zone|widget|webhook|account|user|service|invoice|customer|order|repo|issue)s?\b/i;
/** "/refunds" and "createTransfer" are such words, too. */
const aboutMoney = /refund|payout|disburse|transfer|withdraw|payroll|send[ _-]?money|wire[ _-]?(?:out|transfer)|\bcharges?\b|\bpayments?\b/i;

const scoreOfMethod: Readonly<Record<string, number>> = { GET: 20, POST: 12, PATCH: 10, PUT: 4, DELETE: 4 };

interface Operation {
  method: AddonEndpoint["method"];
  path: string;
  id: string;
  summary: string;
  /**
   * A copy of the operation's object, in which the parameters of its path stand before its own.
   */
  node: DocumentNode;
  /** Its own ones, such as one for files, in place of the document's. */
  servers: unknown;
}

/** Makes of a service's API document a short list of calls that the agent can use. */
export function compileOpenApiToAddonSchema(given: unknown, options: CompileOptions = {}): CompileResult {
  const fail = (error: string, skippedDisbursementCount = 0) => ({ ok: false, error, endpointCount: 0, skippedDisbursementCount }) as const;
  let document: unknown = given;
  if (typeof given === "string") {
    try {
      document = JSON.parse(given.trim());
    } catch (error) {
      return fail(`Invalid OpenAPI JSON: ${explainUnreadable(given, reasonOf(error, "parse failed"))}`);
    }
  }
  const paths = nodeIn(document, "paths");
  if (!isRecord(document) || !paths) return fail("OpenAPI/Swagger document is missing a valid `paths` object.");
  const server = findServerAddress(document, options);
  if ("error" in server) return fail(server.error);

  // An operation's own servers count only while the owner has named no address. Null means another
  // site, and the filter below then drops the operation altogether, without counting it as
  // skipped.
  const serverOf = ({ servers }: Operation) => (Array.isArray(servers) && servers.length > 0 && !options.ownAddress?.trim() ? findOwnServer(servers, server) : server);
  const operations = listOperations(paths).filter(serverOf);
  // A GET is safe whatever its words say: "GET /payments" stays, while "POST /payments" is set
  // aside.
  const safe = operations.filter((operation) => operation.method === "GET" || !movesMoney(operation));
  const skipped = operations.length - safe.length;
  // Fractions are cut and the limit is held between 1 and 25: 7.9 gives 7, 0 gives 1 and 40 gives
  // 25.
  const limit = Math.min(mostEndpoints, Math.max(1, Math.trunc(options.maxEndpoints ?? usualEndpoints)));
  const auth = detectAuthMode(document);
  // The safe ones first, or another one could take a name of theirs.
  const all = withIds([...safe, ...operations.filter((operation) => !safe.includes(operation))]).map(([operation, id]) => endpointOf(document, operation, { id, server: serverOf(operation) ?? server, auth }));
  // This relies on `withIds` keeping the order, with the safe operations in front. Any reordering
  // above would let money-moving calls in among the usable ones.
  const endpoints = all.slice(0, safe.length);
  // The sort is stable, so calls with equal scores stay in the document's order.
  const best = shareOut(endpoints.toSorted((one, other) => other.score - one.score).map(({ endpoint }) => endpoint), limit);
  if (best.length === 0) return fail("No safe executable REST endpoints could be extracted from the OpenAPI spec.", skipped);
  // `includes` compares the objects themselves, so `best` must hold the very endpoints of `all`,
  // not copies. The money-moving ones stand last and are the first to fall away beyond 500.
  const others = all.map(({ endpoint }) => endpoint).filter((endpoint) => !best.includes(endpoint)).slice(0, mostOthers);
  return { ok: true, schema: { ...schemaOf(document, { server, auth, endpoints: best, options }), ...(others.length > 0 && { otherCalls: others.map(inShort) }) }, endpointCount: best.length, skippedDisbursementCount: skipped };
}

/** Null for one of another site, which the key of this service isn't for. */
function findOwnServer(servers: readonly unknown[], { baseUrl }: ServerAddress): ServerAddress | null {
  const own = findServerAddress({ servers }, { fallbackOrigin: baseUrl });
  return "error" in own || publicSite(own.baseUrl) !== publicSite(baseUrl) ? null : own;
}

function inShort(endpoint: AddonEndpoint): OtherCall {
  const { method, pathTemplate } = endpoint;
  const about = middleCut(describeMeaning(endpoint, []), aboutOther);
  return { method, pathTemplate, ...(about && { about }) };
}

/** A service with many lists to read leaves half of the places to what changes something: else the agent could only look on. */
function shareOut(sorted: readonly AddonEndpoint[], limit: number): AddonEndpoint[] {
  const changes = sorted.filter(({ mutating }) => mutating);
  // Reads get at least half of the places, and more where changes can't fill theirs. With a limit
  // of 12 and 30 reads, 4 changes leave 8 places for reads, while 20 changes leave 6. If there are
  // only 3 reads, changes take the other 9.
  const reads = sorted.filter(({ mutating }) => !mutating).slice(0, Math.max(Math.ceil(limit / 2), limit - changes.length));
  const kept = new Set([...reads, ...changes.slice(0, limit - reads.length)]);
  // Filtering the sorted list, rather than returning the set, keeps the order by score across
  // reads and changes.
  return sorted.filter((endpoint) => kept.has(endpoint));
}

function listOperations(paths: DocumentNode): Operation[] {
  return Object.entries(paths).flatMap(([path, item]) => (isRecord(item) ? Object.entries(item) : []).flatMap(([method, node]) => {
    // A path's object also holds keys such as `parameters` and `servers`, which are no operations.
    // HEAD and OPTIONS are left out as well.
    if (!methods.includes(method.toLowerCase()) || !isRecord(node)) return [];
    const summary = oneLine(textIn(node, "summary") || textIn(node, "description"));
    // What all operations of a path take stands beside them.
    const parameters = [item, node].flatMap((holder) => (isRecord(holder) && Array.isArray(holder["parameters"]) ? holder["parameters"] : []));
    // Servers named at the operation go before those named at its path.
    return [{ method: method.toUpperCase() as AddonEndpoint["method"], path, id: textIn(node, "operationId"), summary, node: { ...node, parameters }, servers: node["servers"] ?? (isRecord(item) ? item["servers"] : undefined) }];
  }));
}

function movesMoney(operation: Operation): boolean {
  // The first test splits words written together, so it finds the charge in "createCharge"; the
  // second also reads the summary.
  return namesPayment(`${operation.path} ${operation.id}`) || aboutMoney.test(textOf(operation));
}

function textOf({ path, id, summary }: Operation): string {
  return `${path} ${id} ${summary}`;
}

function withIds(operations: readonly Operation[]): [Operation, string][] {
  const taken = new Set<string>();
  return operations.map((operation) => {
    let id = idOf(operation);
    // Each round adds to the last name: a third "get_user" finds "get_user_2" taken and becomes
    // "get_user_2_3". Cutting to 50 characters first leaves room for the number, so long names
    // still come to differ.
    for (let count = 2; taken.has(id); count += 1) id = `${id.slice(0, 50)}_${count}`;
    taken.add(id);
    return [operation, id];
  });
}

function idOf({ method, path, id }: Operation): string {
  // An id in the document is used only if it is short and plain: "Users.list" becomes
  // "users_list". One made up of underscores alone leaves nothing, and the path names the call
  // instead.
  if (/^[\w.-]{2,64}$/.test(id)) {
    const own = id.replace(/[^a-z\d_]+/gi, "_").replace(/^_+|_+$/g, "").toLowerCase().slice(0, 56);
    if (own) return own;
  }
  // "GET /users/{id}/posts" becomes "get_users_by_id_posts", and "GET /" becomes "get_root".
  const words = path.replace(/\{[^{}]*\}/g, "by_id").replace(/[^a-z\d]+/gi, "_").replace(/^_+|_+$/g, "").toLowerCase();
  return `${method.toLowerCase()}_${words || "root"}`.slice(0, 56);
}

function endpointOf(
  document: DocumentNode, operation: Operation, { id, server, auth }: { id: string; server: ServerAddress; auth: AuthMode },
): { endpoint: AddonEndpoint; score: number } {
  const { method, path, summary, node } = operation;
  const { aboutBody, ...taken } = describeFields(document, node);
  // The summary may itself be the description, where the document gives no summary; the filter
  // keeps that from being said twice.
  const about = [oneLine(textIn(node, "description")), aboutBody, ...describeAround(document, node, nodeIn(document, "paths")?.[path])].filter((text) => text && text !== summary).join(" ");
  // Without these, the service would refuse each call.
  const query = requiredInQuery(document, node).map((name) => `${encodeURIComponent(name)}={${name}}`).join("&");
  // A required `limit` turns "/items" into "/items?limit={limit}". Without required ones `query`
  // is empty, and no question mark is added.
  const pathTemplate = `${server.basePath}${path.startsWith("/") ? "" : "/"}${path}${query && "?"}${query}`;
  const isWriting = method === "POST" || method === "PUT" || method === "PATCH";
  const bodySchema = isWriting ? describeBody(document, node) : undefined;
  const responseSecretPaths = findSecretPaths(document, node);
  const endpoint: AddonEndpoint = {
    id, method, baseUrl: server.baseUrl, pathTemplate, ...auth, mutating: method !== "GET",
    ...(bodySchema && { bodySchema }), ...(responseSecretPaths.length > 0 && { responseSecretPaths }),
    ...(summary && { description: firstCharacters(summary, 140) }), ...(about && { about: middleCut(about, longestAbout) }), ...taken,
  };
  // Required query values count here too, since they are already part of the template.
  const placeholders = pathTemplate.match(/\{[^{}]+\}/g)?.length ?? 0;
  // "GET /projects/{id}" gets 20 + 10 - 2 = 28 and DELETE on the same path 4 + 10 - 8 - 2 = 4, if
  // neither answers with a secret. Calls that need fewer values rank higher.
  const score = (scoreOfMethod[method] ?? 0) + (usefulWord.test(textOf(operation)) ? 10 : 0) + (responseSecretPaths.length > 0 ? 6 : 0)
    - (method === "DELETE" ? 8 : 0) - 2 * placeholders;
  return { endpoint, score };
}

function schemaOf(
  document: DocumentNode, { server, auth, endpoints, options }: { server: ServerAddress; auth: AuthMode; endpoints: AddonEndpoint[]; options: CompileOptions },
): AddonSchema {
  const info = nodeIn(document, "info");
  const name = oneLine(options.name || textIn(info, "title") || server.host);
  const domain = (options.domain || server.host).trim().toLowerCase().replace(/^www\./, "");
  const words = slugOf(name).replace(/^_+|_+$/g, "").slice(0, 42);
  const id = (options.addonId || `compiled_${words}`).toLowerCase();
  // The tools are made from the same endpoints as `endpointsJson`, so each `toolName` is the id of
  // a call there. Aliases of one or two characters are dropped, and equal ones are merged.
  return {
    addon_id: id, name, category: options.category || "devtools_databases", domain,
    aliases: [...new Set([id, domain, server.host, name.toLowerCase()])].filter((alias) => alias.length >= 3),
    auth_mode: auth.authHeaderMode, oauth_portal_url: options.oauthPortalUrl || `https://${domain}`,
    grok_subtitle: `Compiled ${endpoints.length} REST endpoint(s) via OpenAPI`,
    description: firstCharacters(oneLine(textIn(info, "description")) || `On-demand compiled OpenAPI REST schema for ${name}.`, 220),
    agent_tools_json: endpoints.map(({ id: toolName, description, method, pathTemplate }) => ({ toolName, description: description ?? `${method} ${pathTemplate}` })),
    endpointsJson: endpoints, item_kind: "addon",
  };
}
