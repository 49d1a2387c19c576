/*
 * Runs an HTTP server on loopback that takes publications, keeps them in memory by their hash and
 * gives them back in a pack. A request passes through `handle`, which records it, acts out the
 * current mode and checks the session; `answerTo` then picks the answer by the last part of the
 * path, and `seal` encrypts it for a known session. A caller has to ask for "hive-session" before
 * it publishes, as publishing needs a token from there. The functions share the `deva` object and
 * the set of sessions, so what a test changes there counts from the next request on.
 */
import { createCipheriv, createHash, randomBytes, randomUUID } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { ExecutionProof, HiveOutboxItem, HivePublication } from "../../../src/knowledge/hive/hive-types.ts";
import { envelopeKeyText, envelopePrefix, vectorLength } from "../../../src/knowledge/hive/sealed/envelope-form.ts";
import { readBody, serve } from "../serve.ts";

interface DevaRequest {
  method: string;
  /** Decoded, with its query. */
  path: string;
  headers: IncomingMessage["headers"];
  body: string;
}

interface Kept {
  publication: HivePublication;
  changedAt: number;
}

/** The knowledge exchange, small enough to look into. It serves for both of its addresses. */
export interface Deva {
  address: string;
  /** "silent" takes calls and leaves them open until it is in another mode; "down" hangs up. */
  mode: "up" | "busy" | "silent" | "down";
  /** Without those for its health. */
  requests: DevaRequest[];
  /** What installations have told, by its key. */
  kept: Map<string, Kept>;
  /** How often each publication arrived. */
  arrivals: Map<string, number>;
  /** What else it answers with, by the end of the path: "bootstrap-pack", "lookup", "docs"… */
  answers: Record<string, object>;
  forgetSessions(): void;
  close(): Promise<void>;
}

const hour = 3_600_000;

export async function startDeva(): Promise<Deva> {
  // Tokens stay valid until `forgetSessions` clears them; the expiry that is told to the caller
  // isn't checked here.
  const sessions = new Set<string>();
  const openCalls = new Set<ServerResponse>();
  // The server has to come first, because the address needs its port. `handle` reads `deva` when a
  // request arrives, and by then it is set.
  const server = await serve(handle);
  let mode: Deva["mode"] = "up";
  const deva: Deva = {
    get mode() {
      return mode;
    },
    set mode(next) {
      mode = next;
      // Calls left open while "silent" are cut off, not answered late, even when the mode is set
      // to "silent" again.
      for (const call of openCalls) call.destroy();
      openCalls.clear();
    },
    address: `http://127.0.0.1:${server.port}`, requests: [], kept: new Map(), arrivals: new Map(), answers: {},
    forgetSessions: () => sessions.clear(), close: server.close,
  };
  return deva;

  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // A studio without a host calls from its page.
    response.setHeader("Access-Control-Allow-Origin", request.headers.origin ?? "*");
    // A page may send headers such as `x-deva-session` across origins if the preflight's answer
    // allows them, so the names it asks for are echoed.
    response.setHeader("Access-Control-Allow-Headers", request.headers["access-control-request-headers"] ?? "*");
    // Preflights end before the recording and the modes: they don't show up in `requests`, and a
    // page gets past them even while the mode is "down".
    if (request.method === "OPTIONS") return void response.writeHead(204).end();
    const { pathname, searchParams } = new URL(request.url ?? "", deva.address);
    // The body is read before the mode counts, so a request that is then refused or left open is
    // still recorded whole.
    const body = await readBody(request);
    if (pathname !== "/api/hive/health") {
      const path = decodeURIComponent(request.url ?? "");
      deva.requests.push({ method: request.method ?? "", path, headers: request.headers, body });
    }
    if (deva.mode === "silent") return void openCalls.add(response);
    // Cutting the socket gives the caller a failed connection, where "busy" gives it a status to
    // read.
    if (deva.mode === "down") return void request.socket.destroy();
    if (deva.mode === "busy") return void response.writeHead(503).end();
    const token = String(request.headers["x-deva-session"] ?? "");
    const isKnown = sessions.has(token);
    const isWriting = pathname.startsWith("/api/hive/publish");
    // An unknown token is refused on every path, "hive-session" included. After `forgetSessions`,
    // a caller must therefore drop its old token before it can get a new one. Without a token,
    // everything but publishing is open.
    if (token && !isKnown) return void response.writeHead(401).end();
    if (isWriting && !isKnown) return void response.writeHead(401).end();
    const answer = JSON.stringify(answerTo(pathname, searchParams, body));
    response.writeHead(200, { "Content-Type": "application/json" });
    // `isKnown` was settled before the answer was made, so a caller's first session token goes out
    // in plain text: it couldn't open an envelope before it has that token. The device id is part
    // of the key, so both sides must use the same one.
    response.end(isKnown && pathname !== "/api/hive/health" ? JSON.stringify({ sealed: true, envelope: seal(answer, token, String(request.headers["x-device-install-id"])) }) : answer);
  }

  function answerTo(pathname: string, query: URLSearchParams, body: string): object {
    const name = pathname.split("/").at(-1) ?? "";
    switch (name) {
      case "health": return { ok: true };
      case "hive-session": {
        const sessionToken = randomUUID();
        sessions.add(sessionToken);
        return { ok: true, sessionToken, expiresAt: Date.now() + 2 * hour };
      }
      // A refused publication still gets status 200; `ok` is false then.
      case "publish": return { ok: keep(JSON.parse(body) as HivePublication) };
      case "publish-batch": {
        const { items } = JSON.parse(body) as { items: HiveOutboxItem[] };
        // `keep` stores as it filters. Of three items whose second is a `localOnly` playbook, the
        // first and third are stored, and their ids come back.
        return { ok: true, acceptedIds: items.filter(keep).map(({ id }) => id) };
      }
      case "bootstrap-pack": {
        const since = Number(query.get("since"));
        // The comparison is strict: with `since=1000`, a change at 1000 is left out and one at
        // 1001 is sent. Without `since` the number is 0, and everything kept is sent.
        const changed = [...deva.kept.values()].filter(({ changedAt }) => changedAt > since).map(({ publication }) => publication);
        const payloadsOf = (type: HivePublication["type"]) => changed.filter((one) => one.type === type).map(({ payload }) => payload);
        // `answers` is spread last, so a test can replace the lists or `syncedAt` as well as add
        // fields.
        return { ok: true, playbooks: payloadsOf("playbook"), codeBlueprints: payloadsOf("code_blueprint"), syncedAt: Date.now(), ...deva.answers[name] };
      }
      default: return { ok: true, ...deva.answers[name] };
    }
  }

  // Takes blueprints as they are, but playbooks only when they aren't `localOnly` and their proof
  // has a `verifiedAt`. A hash that arrives again replaces what was kept, renews `changedAt`, so
  // that the next pack holds it again, and raises its count in `arrivals`. Refused ones aren't
  // counted.
  function keep(publication: HivePublication & { executionProof?: ExecutionProof }): boolean {
    const { type, payload, executionProof } = publication;
    if (type === "playbook" && (payload.localOnly || !executionProof?.verifiedAt)) return false;
    const key = type === "playbook" ? payload.playbookHash : payload.blueprintHash;
    deva.arrivals.set(key, (deva.arrivals.get(key) ?? 0) + 1);
    // The publication is put together anew, which leaves out the other fields of an outbox item,
    // such as its `id`.
    deva.kept.set(key, { publication: { type, payload, executionProof } as HivePublication, changedAt: Date.now() });
    return true;
  }
}

/**
 * The envelope is the prefix and then, in base64, the vector, the encrypted text and the tag of 16
 * bytes. Whoever opens it cuts it in this order. SHA-256 yields the 32 bytes that AES-256 needs.
 */
function seal(text: string, token: string, deviceInstallId: string): string {
  const key = createHash("sha256").update(envelopeKeyText(token, deviceInstallId)).digest();
  // One session and device give the same key each time, and GCM must not use a vector twice with
  // one key, so each envelope gets a new one.
  const vector = randomBytes(vectorLength);
  const cipher = createCipheriv("aes-256-gcm", key, vector);
  // The order matters here too: the tag exists once `final` has run.
  return envelopePrefix + Buffer.concat([vector, cipher.update(text), cipher.final(), cipher.getAuthTag()]).toString("base64");
}
