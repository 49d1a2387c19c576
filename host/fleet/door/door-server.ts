import { once } from "node:events";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { hostname } from "node:os";
import { doorPort, doorTokenHeader } from "#common/fleet/door-protocol.ts";
import { tokenOf } from "../../bridge/programs/program-request.ts";
import type { ProgramStore } from "../../bridge/programs/program-store.ts";
import { studioPlatform } from "../../bridge/studio-door.ts";
import { contentPolicy } from "../../server/content-policy.ts";
import type { PageSource } from "../../server/page-source.ts";
import type { Peer } from "./peer-desk.ts";

/** Devices leave and join networks. */
const lookAgainMs = 10_000;
const lastWordsMs = 500;
const headersTimeout = 10_000;
const mostConnections = 600;
const mostOfOneDevice = 60;
/** In the local network; some systems count the ending to the name. */
const ownName = `${hostname().toLowerCase().replace(/\.local$/, "")}.local`;

export interface OpenRoute {
  methods: readonly string[];
  path: string;
  /** Where the path alone doesn't tell. */
  isMeant?(request: IncomingMessage): boolean;
  /** Pages of any other website may ask it. */
  isForAnySite?: boolean;
  handle(request: IncomingMessage, response: ServerResponse): Promise<void> | void;
}

/** What a device that the owner has let in can ask. */
export interface DoorRoute extends Omit<OpenRoute, "handle"> {
  handle(request: IncomingMessage, response: ServerResponse, peer: Peer): Promise<void> | void;
}

export interface DoorServerOptions {
  /** The addresses of this computer in the local network. */
  findAddresses: () => readonly string[];
  page: PageSource;
  programs: ProgramStore;
  /** For anybody who reaches the door: nothing of the owner, and nothing that acts. */
  openRoutes: readonly OpenRoute[];
  routes: readonly DoorRoute[];
  onChange: () => void;
}

/**
 * The studio's second server, on the local network. It has neither the page's socket nor the vault nor files: only what stands in
 * its lists, and the page itself, which holds nothing of the owner.
 */
export class DoorServer {
  readonly #options: DoorServerOptions;
  readonly #servers = new Map<string, Server>();
  readonly #answering = new Map<ServerResponse, string>();
  #watch: NodeJS.Timeout | undefined;
  #problem = "";
  #tunnelEnd: Server | null = null;
  /** The only name that is answered at the tunnel's end. */
  tunnelHost = "";

  constructor(options: DoorServerOptions) {
    this.#options = options;
  }

  get isOpen(): boolean {
    return this.#watch !== undefined;
  }

  get addresses(): string[] {
    return [...this.#servers.keys()];
  }

  get problem(): string {
    return this.#problem;
  }

  async open(): Promise<void> {
    if (this.isOpen) return;
    this.#watch = setInterval(() => void this.#follow(), lookAgainMs).unref();
    await this.#follow();
  }

  async close(): Promise<void> {
    clearInterval(this.#watch);
    this.#watch = undefined;
    await Promise.all([...this.#servers.keys()].map((address) => this.#closeAt(address)));
  }

  /** On devices that the owner has sent away meanwhile. */
  hangUp(): void {
    for (const [response, peerId] of this.#answering) if (!this.#options.programs.find(peerId)) response.destroy();
  }

  /** A place of its own for a tunnel from outside, whatever addresses the computer has. Gives its port. */
  async openTunnelEnd(): Promise<number> {
    this.#tunnelEnd ??= this.#createServer(mostConnections).listen(0, "127.0.0.1");
    const server = this.#tunnelEnd;
    if (!server.listening) await once(server, "listening");
    return (server.address() as AddressInfo).port;
  }

  async closeTunnelEnd(): Promise<void> {
    const server = this.#tunnelEnd;
    this.#tunnelEnd = null;
    if (server) await end(server);
  }

  /** Opens where the computer has an address now, and closes where it had one. */
  async #follow(): Promise<void> {
    const wanted = this.#options.findAddresses();
    const known = this.addresses;
    const problems = await Promise.all(wanted.filter((address) => !known.includes(address)).map((address) => this.#openAt(address)));
    await Promise.all(known.filter((address) => !wanted.includes(address)).map((address) => this.#closeAt(address)));
    const problem = wanted.length === 0 ? "This computer is in no network." : (problems.find(Boolean) ?? "");
    const isChanged = problem !== this.#problem || known.join() !== this.addresses.join();
    this.#problem = problem;
    if (isChanged) this.#options.onChange();
  }

  async #openAt(address: string): Promise<string> {
    const server = this.#createServer(mostOfOneDevice);
    const problem = await new Promise<string>((resolve) => {
      server.once("error", ({ message }) => resolve(message)).listen(doorPort, address, () => resolve(""));
    });
    if (problem) return problem.includes("EADDRINUSE") ? `Another program has port ${doorPort} at ${address}.` : `The studio can't be reached at ${address}.`;
    if (!this.isOpen || this.#servers.has(address)) return void server.close(), "";
    this.#servers.set(address, server);
    return "";
  }

  /** Whoever holds more connections than a device needs could use up those of the whole studio. */
  #createServer(mostOfOne: number): Server {
    const server = createServer({ headersTimeout, connectionsCheckingInterval: headersTimeout / 2 }, (request, response) => void this.#answer(request, response));
    server.maxConnections = mostConnections;
    const counts = new Map<string, number>();
    return server.on("connection", (socket) => {
      const { remoteAddress = "" } = socket;
      const change = (by: number) => {
        const count = (counts.get(remoteAddress) ?? 0) + by;
        if (count > 0) counts.set(remoteAddress, count);
        else counts.delete(remoteAddress);
        return count;
      };
      if (change(1) > mostOfOne) socket.destroy();
      socket.once("close", () => change(-1));
    });
  }

  async #closeAt(address: string): Promise<void> {
    const server = this.#servers.get(address);
    this.#servers.delete(address);
    if (server) await end(server);
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // What was refused for its length would come in to its end.
    const endUnread = () => request.complete || request.destroy();
    response.once("finish", () => request.complete || setTimeout(endUnread, lastWordsMs).unref());
    response.setHeader("x-content-type-options", "nosniff").setHeader("referrer-policy", "no-referrer");
    response.setHeader("content-security-policy", contentPolicy(this.#options.page.scriptPolicy));
    try {
      await this.#route(request, response);
    } catch (error) {
      if (response.destroyed) return;
      console.error(`[DaraVor Door] ${request.method} ${request.url?.split("?")[0]} failed`, error);
      if (response.headersSent) response.destroy();
      else tell(response, 500, "The studio could not answer this.");
    }
  }

  async #route(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname } = URL.parse(request.url?.startsWith("/") ? request.url : "/", "http://door") ?? { pathname: "" };
    const fits = ({ path, methods, isMeant = () => true }: Pick<OpenRoute, "path" | "methods" | "isMeant">) =>
      path === pathname && methods.includes(request.method ?? "") && isMeant(request);
    const open = this.#options.openRoutes.find(fits);
    // Another page could make its own name lead here.
    if (!this.#isOwnName(request, open?.isForAnySite)) return tell(response, 403, "The studio answers under its own address only.");
    if (open) return open.handle(request, response);
    const route = this.#options.routes.find(fits);
    if (!route) return this.#sendPage(pathname, request, response);
    const peer = this.#peerOf(request);
    if (!peer) return tell(response, 401, "This device isn't connected with the studio any more. Connect it again: Settings, Devices.");
    const goodbye = this.#options.programs.greet(peer.id);
    this.#answering.set(response, peer.id);
    response.once("close", () => {
      this.#answering.delete(response);
      goodbye();
    });
    await route.handle(request, response, peer);
  }

  #sendPage(pathname: string, request: IncomingMessage, response: ServerResponse): Promise<void> | void {
    const isAsked = request.method === "GET" && !pathname.startsWith("/api/");
    if (!isAsked || !this.#options.page.serveToDevice) return tell(response, 404, "There is nothing at this address.");
    return this.#options.page.serveToDevice(pathname, request, response);
  }

  #peerOf(request: IncomingMessage): Peer | null {
    const token = String(request.headers[doorTokenHeader] ?? "") || tokenOf(request);
    const program = this.#options.programs.find(this.#options.programs.idOf(token) ?? "");
    return program?.platform === studioPlatform ? { id: program.id, name: program.label } : null;
  }

  #isOwnName({ url = "", headers: { host = "", origin }, socket }: IncomingMessage, isForAnySite = false): boolean {
    if (!url.startsWith("/")) return false;
    const isTunnel = socket.localPort !== doorPort;
    const names = isTunnel ? [this.tunnelHost] : [socket.localAddress?.replace(/^::ffff:/, ""), ownName].map((name) => `${name}:${doorPort}`);
    const isOwn = host !== "" && names.includes(host.toLowerCase());
    return isOwn && (isForAnySite || origin === undefined || origin === `${isTunnel ? "https" : "http"}://${host}`);
  }
}

function end(server: Server): Promise<unknown> {
  const closed = new Promise((resolve) => server.close(resolve));
  server.closeAllConnections();
  return closed;
}

export function tell(response: ServerResponse, status: number, error: string): void {
  sendJson(response, { ok: false, error }, status);
}

export function sendJson(response: ServerResponse, value: object, status = 200): void {
  response.writeHead(status, { "content-type": "application/json", "cache-control": "no-store" }).end(JSON.stringify(value));
}
