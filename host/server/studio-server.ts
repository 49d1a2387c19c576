import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import type { Duplex } from "node:stream";
import { protectStudioPort } from "#common/guards/studio-port.ts";
import { hostPassHeader, hostPassMark, lockedPath, passPath } from "#common/operations/host-socket.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { Access } from "./access.ts";
import { contentPolicy } from "./content-policy.ts";
import { socketPath, type PageSource } from "./page-source.ts";
import { PageWindows } from "./page-windows.ts";
import { detourPage, refusalPage } from "./refusal-page.ts";
import { homeHost, isForeignRequest, isFromOtherSite, isFromProgram } from "./request-origin.ts";

/** By this header a second start recognises that the studio already runs. */
export const serverName = "daravor-host";

/** An address beside the page's own files. Only the studio's page reaches it. */
export interface HostRoute {
  method: "GET" | "POST";
  path: string;
  /** For what does something, and has no token of its own. */
  needsPass?: boolean;
  handle(request: IncomingMessage, response: ServerResponse): Promise<void>;
}

/** An address for programs. They have no cookie, and each request shows a token that the route itself checks. */
export interface ProgramRoute {
  path: string;
  handle(request: IncomingMessage, response: ServerResponse): Promise<void>;
}

export interface StudioServerOptions {
  /** 0 takes any free port. */
  port: number;
  sessionsFile: string;
  page: PageSource;
  families: readonly OperationFamily[];
  routes: readonly HostRoute[];
  programRoutes?: readonly ProgramRoute[];
  /** Gets an address for a browser that stands before the door. */
  onRefused?: ((openingAddress: string) => void) | undefined;
}

/** Everything the owner's browser talks to: the page, its socket and the routes, for nobody else. Beside it, a door for programs. */
export class StudioServer {
  readonly #options: StudioServerOptions;
  readonly #access: Access;
  readonly #windows: PageWindows;
  readonly #server: Server;
  readonly #connections = new Set<Socket>();

  constructor(options: StudioServerOptions) {
    this.#options = options;
    this.#access = new Access(options.sessionsFile);
    this.#windows = new PageWindows(options.families);
    this.#server = createServer((request, response) => void this.#answer(request, response));
    // A large file takes as long as it takes. Nobody but this machine reaches the port.
    this.#server.requestTimeout = 0;
    this.#server.on("upgrade", (request, socket, head) => this.#upgrade(request, socket, head));
    this.#server.on("connection", (connection) => {
      this.#connections.add(connection);
      connection.once("close", () => this.#connections.delete(connection));
    });
  }

  /** Rejects when the port is taken. */
  async listen(): Promise<void> {
    await new Promise<void>((resolve, reject) => {
      this.#server.once("error", reject).listen(this.#options.port, homeHost, resolve);
    });
    protectStudioPort(new URL(this.openingAddress).port || "80");
  }

  /** The address that lets one browser in. */
  get openingAddress(): string {
    const { port } = this.#server.address() as AddressInfo;
    return `http://${homeHost}:${port}/?key=${this.#access.key}`;
  }

  /** The same for the next browser, when one has come in by the last address. */
  invite(): string {
    this.#access.renewUsedKey();
    return this.openingAddress;
  }

  async close(): Promise<void> {
    this.#windows.close();
    const closed = new Promise((resolve) => this.#server.close(resolve));
    // The server's own closeAllConnections leaves out those that have become web sockets.
    for (const connection of this.#connections) connection.destroy();
    await closed;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    response.setHeader("server", serverName);
    response.setHeader("x-content-type-options", "nosniff");
    // A page that opens the studio could otherwise put a copy of its own into that window later.
    response.setHeader("cross-origin-opener-policy", "same-origin-allow-popups");
    response.setHeader("content-security-policy", contentPolicy(this.#options.page.scriptPolicy));
    try {
      await this.#route(request, response);
    } catch (error) {
      if (response.destroyed) return;
      console.error(`[DaraVor Host] ${request.method} ${request.url?.split("?")[0]} failed`, error);
      if (response.headersSent) response.destroy();
      else response.writeHead(500).end("The host could not answer this.");
    }
  }

  async #route(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const programRoute = this.#options.programRoutes?.find(({ path }) => path === request.url?.split("?")[0]);
    if (programRoute && !isFromProgram(request)) return void response.writeHead(403).end("Only programs may ask this, and no page.");
    if (programRoute) return programRoute.handle(request, response);
    if (isForeignRequest(request)) return void response.writeHead(403).end("Only the studio's own page may ask this.");
    const url = addressOf(request);
    if (url.pathname === "/" && url.hostname !== homeHost) {
      url.hostname = homeHost;
      return redirect(response, url);
    }
    const key = url.pathname === "/" ? url.searchParams.get("key") : null;
    if (key !== null) {
      const entry = this.#access.redeem(key, request);
      if (entry) response.setHeader("set-cookie", entry.setCookie);
      url.searchParams.delete("key");
      if (entry) url.hash = hostPassMark + entry.pass;
      return redirect(response, url);
    }
    if (!this.#access.isAdmitted(request) || url.pathname === lockedPath) return this.#refuse(url, request, response);
    const pass = String(request.headers[hostPassHeader]);
    if (url.pathname === passPath) return void response.writeHead(this.#access.mayAct(request, pass) ? 204 : 403).end();
    const route = this.#options.routes.find(({ method, path }) => method === request.method && path === url.pathname);
    if (route?.needsPass && !this.#access.mayAct(request, pass)) return void response.writeHead(403).end("Open the studio anew.");
    if (route) await route.handle(request, response);
    else await this.#options.page.serve(url.pathname, request, response);
  }

  #refuse({ pathname }: URL, request: IncomingMessage, response: ServerResponse): void {
    const isDetour = isFromOtherSite(request);
    response.writeHead(403, { "content-type": "text/html; charset=utf-8" }).end(isDetour ? detourPage : refusalPage);
    // A browser asks for more than the page that the owner has opened.
    if (!isDetour && (pathname === "/" || pathname === lockedPath)) this.#options.onRefused?.(this.invite());
  }

  #upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    socket.on("error", () => {});
    const isOwnPage = request.headers.origin !== undefined && !isForeignRequest(request);
    const url = isOwnPage && addressOf(request);
    const isStudios = url && url.pathname === socketPath;
    const pass = String(request.headers["sec-websocket-protocol"]);
    const isWelcome = isStudios ? this.#access.mayAct(request, pass) : this.#access.isAdmitted(request);
    if (!url || !isWelcome) return void socket.end("HTTP/1.1 403 Forbidden\r\n\r\n");
    if (isStudios) this.#windows.connect(url.searchParams.get("window"), request, socket, head);
    else this.#options.page.upgrade(request, socket, head);
  }
}

function addressOf(request: IncomingMessage): URL {
  return new URL(`http://${request.headers.host}${request.url}`);
}

function redirect(response: ServerResponse, target: URL): void {
  response.writeHead(303, { location: target.href }).end();
}
