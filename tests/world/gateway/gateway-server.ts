/*
 * Answers the calls of a cloud gateway on one loopback address and keeps its data in memory.
 * `handle` records each call and then looks for an answer in a fixed order: the one a test has put
 * into `next`, the fleet desk, the telephone line, the support desk, and last the calls that
 * `answerTo` knows itself. The telephone line and the support desk return null for what isn't
 * theirs, which passes the call on. Tests share the `gateway` object with the handler, so they can
 * read what arrived and change what comes next.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { readBody, serve } from "../serve.ts";
import { FleetDesk } from "./fleet-desk.ts";
import { SupportDesk } from "./support-desk.ts";
import { TelephoneLine } from "./telephone-line.ts";

interface GatewayRequest {
  /** Such as "GET /v1/bot-db/snapshot". */
  call: string;
  headers: IncomingMessage["headers"];
  body: unknown;
}

/** The maker's cloud gateway, as far as it keeps things for owners. */
export interface Gateway {
  address: string;
  fleet: FleetDesk;
  support: SupportDesk;
  requests: GatewayRequest[];
  /** By the owner's address, then by workspace. */
  snapshots: Map<string, Map<string, { snapshot: unknown; backedUpAt: number }>>;
  telephone: TelephoneLine;
  /** Answers the next call in place of the gateway. */
  next: { status: number; body: object } | null;
  /** Is called with each request before its answer. */
  onRequest: () => void;
  close(): Promise<void>;
}

export async function startGateway(): Promise<Gateway> {
  const server = await serve(handle);
  const gateway: Gateway = {
    address: `http://127.0.0.1:${server.port}`, fleet: new FleetDesk(), support: new SupportDesk(), telephone: new TelephoneLine(), requests: [], snapshots: new Map(), next: null, onRequest: () => {}, close: server.close,
  };
  return gateway;

  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    response.setHeader("Access-Control-Allow-Origin", request.headers.origin ?? "*");
    response.setHeader("Access-Control-Allow-Headers", request.headers["access-control-request-headers"] ?? "*");
    // Preflights end here, so they are neither recorded nor do they use up `next`.
    if (request.method === "OPTIONS") return void response.writeHead(204).end();
    const { pathname, searchParams } = new URL(request.url ?? "/", gateway.address);
    const text = await readBody(request);
    const call = `${request.method} ${pathname}`;
    // A call without a body, such as a GET, is recorded with null. Anything else has to be JSON,
    // or this throws.
    const body: unknown = text ? JSON.parse(text) : null;
    gateway.requests.push({ call, headers: request.headers, body });
    // The request is already in `requests` by now, and `next` is read afterwards, so a test can
    // look at the call here and still choose its answer.
    gateway.onRequest();
    const owner = String(request.headers["x-user-email"] ?? "");
    // While `next` is set, no desk is asked: a call answered that way is recorded, but changes
    // nothing that the gateway keeps.
    const { status, body: answer } = gateway.next ?? answerOfFleet(call, request.headers, body) ?? { status: 200, body: answerTo(call, owner, searchParams, body) };
    // `next` serves for one call; the one after it gets the usual answer.
    gateway.next = null;
    response.writeHead(status, { "Content-Type": "application/json" });
    response.end(JSON.stringify(answer));
  }

  function answerOfFleet(call: string, headers: IncomingMessage["headers"], body: unknown): { status: number; body: object } | null {
    // "POST /v1/fleet/heartbeat" gives the step "heartbeat". Other calls don't match, leave `step`
    // undefined and end in null, so that `handle` goes on to `answerTo`.
    const [, step] = /^POST \/v1\/fleet\/([a-z-]+)$/.exec(call) ?? [];
    // Node keeps header names in lower case, so `name` must be in lower case as well.
    const header = (name: string) => String(headers[name] ?? "");
    return step ? gateway.fleet.answer(step, header("x-fleet-session"), header("x-fleet-token"), body) : null;
  }

  function answerTo(call: string, owner: string, query: URLSearchParams, body: unknown): object {
    const told = gateway.telephone.answer(call, query, body);
    if (told) return told;
    const kept = gateway.snapshots.get(owner) ?? new Map();
    // Any call that the telephone line leaves creates the owner's map, even one that only reads.
    // Calls without `x-user-email` share the map under the empty name.
    gateway.snapshots.set(owner, kept);
    const supported = gateway.support.answer(call, query, body);
    if (supported) return supported;
    if (call === "GET /download/manifest.json") return { version: "99.0.0", releaseDate: "2031-01-01", notes: "Faster." };
    if (call === "POST /v1/connectors/sync") return { ok: true };
    if (call === "GET /v1/bot-market/list") return { listings: [], pendingSubmissions: [] };
    // A workspace without a backup gives an empty object, not an error.
    if (call === "GET /v1/bot-db/snapshot") return kept.get(query.get("workspaceId")) ?? {};
    // An unknown call throws, so that it can't pass for one that worked.
    if (call !== "POST /v1/bot-db/snapshot") throw new Error(`The gateway knows no ${call}.`);
    const { workspaceId, snapshot } = body as { workspaceId: string; snapshot: unknown };
    const backedUpAt = Date.now();
    // One snapshot is kept for each workspace; a newer one replaces it.
    kept.set(workspaceId, { snapshot, backedUpAt });
    return { backedUpAt };
  }
}
