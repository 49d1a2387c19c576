/*
 * Lets HTTP requests in by their bearer token and keeps a connection for each session id. `handle`
 * checks the token, reads the body of a POST, has `#connect` find or make the connection, and
 * copies that connection's web `Response` onto Node's response. The count of open requests on a
 * connection is what the methods share: it tells which folders are open, which session may be
 * closed to make room, and when the desk is woken.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import type { ProgramConnection } from "./program-connection.ts";
import type { ProgramDesk } from "./program-desk.ts";
import { readBody, tokenOf } from "./program-request.ts";
import type { ProgramStore } from "./program-store.ts";
import { studioPlatform } from "../studio-door.ts";

export const programBridgePath = "/api/bridge/mcp";

const sessionForm = /^[\w-]{8,80}$/;
/** Of one program. A session that was closed for another begins again when it is used. */
const mostSessions = 20;

/** The protocol's server: who comes with a program's token gets to the desk. */
export class ProgramServer {
  readonly #desk: ProgramDesk;
  readonly #programs: ProgramStore;
  /**
   * By session id, for all programs together. A Map keeps the order in which entries were added,
   * and `#closeOldest` relies on it.
   */
  readonly #connections = new Map<string, ProgramConnection>();

  constructor(desk: ProgramDesk, programs: ProgramStore) {
    this.#desk = desk;
    this.#programs = programs;
  }

  readonly handle = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const programId = this.#programs.idOf(tokenOf(request));
    if (!programId || this.#programs.find(programId)?.platform === studioPlatform) return void response.writeHead(401, { "www-authenticate": "Bearer" }).end("The studio doesn't know this token.");
    // Undefined means that there is no body to read, null that reading failed; only null ends in a
    // 400.
    const body = request.method === "POST" ? await readBody(request) : undefined;
    if (body === null) return void response.writeHead(400).end("No readable message, or one that is too long.");
    const connection = await this.#connect(request, programId, body);
    if (!connection) return void response.writeHead(404).end("Begin a new session.");

    const hangUp = new AbortController();
    const leave = this.#programs.greet(programId);
    connection.openRequests += 1;
    // "close" comes after a finished answer and after a broken connection alike, so the count and
    // the presence from `greet` are given back once in either case. An unfinished answer means
    // that the program left, and the abort ends what still waits on its behalf.
    response.once("close", () => {
      connection.openRequests -= 1;
      leave();
      if (!response.writableFinished) hangUp.abort();
      // Another connection of the program may now get what this one was at.
      if (connection.openRequests === 0) this.#desk.wake();
    });
    // The body's stream is used up by now, so the parsed body goes along beside a request that has
    // none.
    const answer = await connection.answer(asWebRequest(request), { body, gone: hangUp.signal });
    if (request.method === "DELETE") this.#connections.delete(connection.sessionId);
    await send(answer, response);
  };

  /** What the program has open at the moment, in all its windows. */
  openFolders(programId: string): string[] {
    const open = [...this.#connections.values()].filter((connection) => connection.programId === programId && connection.openRequests > 0);
    return open.map(({ caller }) => caller.folder).filter(Boolean);
  }

  /** Whoever is connected with a token that is worth nothing any more. */
  async disconnect(programId: string): Promise<void> {
    const gone = [...this.#connections.values()].filter((connection) => connection.programId === programId);
    await Promise.all(gone.map((connection) => this.#close(connection)));
  }

  async close(): Promise<void> {
    await Promise.all([...this.#connections.values()].map((connection) => this.#close(connection)));
  }

  async #connect(request: IncomingMessage, programId: string, body: unknown): Promise<ProgramConnection | null> {
    // The protocol's library takes a while to load.
    const { newSessionId, ProgramConnection: Connection } = await import("./program-connection.ts");
    const named = request.headers["mcp-session-id"];
    if (named !== undefined && !sessionForm.test(String(named))) return null;
    // A well-formed id that isn't in the map is kept, and gets a new connection under the same id.
    const sessionId = named === undefined ? newSessionId(hasRoots(body)) : String(named);
    const known = this.#connections.get(sessionId);
    // A session belongs to the program that began it; the token of another gets the same 404 as a
    // malformed id.
    if (known && known.programId !== programId) return null;
    const connection = known ?? new Connection(sessionId, { programId, desk: this.#desk, isOpen: (id) => this.#isOpen(id) });
    // Entered before the first wait after the lookup, so that a second request with this id finds
    // this connection and doesn't make another.
    this.#connections.set(sessionId, connection);
    await connection.open(named === undefined ? null : asWebRequest(request).url);
    if (!known) await this.#closeOldest(programId);
    return connection;
  }

  #isOpen(id: string): boolean {
    return [...this.#connections.values()].some((connection) => connection.id === id && connection.openRequests > 0);
  }

  async #closeOldest(programId: string): Promise<void> {
    const own = [...this.#connections.values()].filter((connection) => connection.programId === programId);
    // The last entry is left out because it is normally the one just made, whose count is still 0
    // until `handle` goes on. With 21 sessions the earliest idle one of the other 20 is closed;
    // when all 20 are busy, none is.
    const idle = own.slice(0, -1).filter(({ openRequests }) => openRequests === 0);
    if (own.length > mostSessions && idle[0]) await this.#close(idle[0]);
  }

  async #close(connection: ProgramConnection): Promise<void> {
    // Out of the map first, so that no request finds the connection while it closes.
    this.#connections.delete(connection.sessionId);
    await connection.close();
  }
}

function hasRoots(body: unknown): boolean {
  const { params } = (body ?? {}) as { params?: { capabilities?: { roots?: unknown } } };
  return Boolean(params?.capabilities?.roots);
}

function asWebRequest({ method = "GET", url, headers }: IncomingMessage): Request {
  // The length and encoding describe a body that this request doesn't carry.
  const { host, connection: _, "content-length": _length, "transfer-encoding": _encoding, ...others } = headers;
  return new Request(`http://${host}${url}`, { method, headers: others as Record<string, string> });
}

async function send(answer: Response, response: ServerResponse): Promise<void> {
  response.writeHead(answer.status, Object.fromEntries(answer.headers));
  // Node would otherwise hold the headers back until the first piece of the body, which may be
  // long in coming on a stream.
  response.flushHeaders();
  if (!answer.body) return void response.end();
  // A program may hang up at any time.
  await pipeline(Readable.fromWeb(answer.body as ReadableStream), response).catch(() => {});
}
