import { randomUUID } from "node:crypto";
import { fileURLToPath } from "node:url";
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { WebStandardStreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js";
import type { RequestHandlerExtra } from "@modelcontextprotocol/sdk/shared/protocol.js";
import {
  LATEST_PROTOCOL_VERSION, ListRootsResultSchema, RootsListChangedNotificationSchema, type ServerNotification, type ServerRequest,
} from "@modelcontextprotocol/sdk/types.js";
import { withArgumentsAsMeant } from "./arguments-as-meant.ts";
import { offerTools } from "./program-tools.ts";
import type { Caller, ProgramDesk } from "./program-desk.ts";

export type CallContext = RequestHandlerExtra<ServerRequest, ServerNotification>;

/** A session's id ends so when its program can name the folders that it has open. */
const withRoots = "-roots";
const rootsPatienceMs = 3000;
const longestFolder = 4000;

const instructions =
  "The studio gives you tasks and tests what you did. Call next_task, do the task, commit, report with send_message, and begin again.";

export function newSessionId(hasRoots: boolean): string {
  return randomUUID() + (hasRoots ? withRoots : "");
}

/** One program over one session of the protocol. */
export class ProgramConnection {
  readonly sessionId: string;
  readonly programId: string;
  /** Not the session's id, which outlives a restart of the studio. */
  readonly id = randomUUID();
  openRequests = 0;
  lastUsedAt = 0;
  readonly #transport: WebStandardStreamableHTTPServerTransport;
  readonly #server: McpServer;
  readonly #desk: ProgramDesk;
  readonly caller: Caller;
  #opening: Promise<void> | null = null;
  /** Settles when the program has told what it has open. */
  #naming: Promise<void> | null = null;

  constructor(sessionId: string, { programId, desk, isOpen }: { programId: string; desk: ProgramDesk; isOpen: Caller["isOpen"] }) {
    this.sessionId = sessionId;
    this.programId = programId;
    this.#desk = desk;
    this.caller = { programId, connection: this.id, folder: "", isOpen };
    this.#transport = new WebStandardStreamableHTTPServerTransport({ sessionIdGenerator: () => sessionId });
    this.#server = new McpServer({ name: "daravor-studio", version: "1.0.0" }, { instructions });
    this.#server.server.setNotificationHandler(RootsListChangedNotificationSchema, () => void (this.#naming = null));
    offerTools(this.#server, { desk, caller: this.caller, learnFolder: (context) => (this.#naming ??= this.#learnFolder(context)) });
  }

  /** Opens it, or settles with the opening that has begun. `resumeAt` is for a session from before the studio's restart. */
  open(resumeAt: string | null): Promise<void> {
    return (this.#opening ??= this.#server.connect(this.#transport).then(() => (resumeAt === null ? undefined : this.#resume(resumeAt))));
  }

  answer(request: Request, { body, gone }: { body: unknown; gone: AbortSignal }): Promise<Response> {
    const authInfo = { token: "", clientId: this.programId, scopes: [], extra: { gone } };
    return this.#transport.handleRequest(request, { authInfo, ...(body !== undefined && { parsedBody: withArgumentsAsMeant(body) }) });
  }

  async close(): Promise<void> {
    await this.#server.close();
  }

  /** Most programs go on with their session, and don't begin a new one as the protocol wants it. */
  async #resume(address: string): Promise<void> {
    const capabilities = this.sessionId.endsWith(withRoots) ? { roots: {} } : {};
    const params = { protocolVersion: LATEST_PROTOCOL_VERSION, capabilities, clientInfo: { name: "resumed", version: "1" } };
    const response = await this.#transport.handleRequest(new Request(address, {
      method: "POST",
      headers: { accept: "application/json, text/event-stream", "content-type": "application/json" },
      body: JSON.stringify({ jsonrpc: "2.0", id: "resume", method: "initialize", params }),
    }));
    await response.text();
  }

  async #learnFolder({ sendRequest }: CallContext): Promise<void> {
    if (!this.#server.server.getClientCapabilities()?.roots) return;
    const { roots } = await sendRequest({ method: "roots/list" }, ListRootsResultSchema, { timeout: rootsPatienceMs }).catch(() => ({ roots: [] }));
    const [folder] = roots.map(({ uri }) => folderOf(uri)).filter(Boolean);
    if (folder) this.#desk.setFolder(this.caller, folder);
  }
}

/** "" for what is none of this computer, as on another one that a program has open. */
function folderOf(uri: string): string {
  try {
    return fileURLToPath(uri).slice(0, longestFolder);
  } catch {
    return "";
  }
}
