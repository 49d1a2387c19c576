/*
 * Runs an MCP server as a child process and passes calls for tools to it over stdio. A call takes
 * the server that is there or starts one, and calls that come together share it. When the last
 * call at work has ended, a timer begins that closes the server unless another call comes first. A
 * server that ends by itself or answers too late is forgotten, and the next call starts a new one.
 */
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Client } from "@modelcontextprotocol/sdk/client/index.js";
import type { Tool } from "@modelcontextprotocol/sdk/types.js";
import { reportTool } from "./program-report.ts";

interface ServerOptions {
  /** The built server. */
  program: string;
  longestCallMs?: number;
  idleMs?: number;
}

interface RunningServer {
  client: Client;
  pid: number | null;
  version: string;
  tools: Tool[];
}

const hasEnded = -32000;
const isTooLate = -32001;

/** The server with the tools for static analysis. It runs from the first call on, until nobody has needed it for a while. */
export class AnalysisServer {
  readonly #options: Required<ServerOptions>;
  /**
   * Set as soon as a start begins, so that calls arriving meanwhile wait for the same process.
   * `#running` follows once the server has answered.
   */
  #server: Promise<RunningServer> | undefined;
  #running: RunningServer | null = null;
  #callsAtWork = 0;
  #idleTimer: NodeJS.Timeout | undefined;

  constructor(options: ServerOptions) {
    this.#options = { longestCallMs: 30_000, idleMs: 3 * 60_000, ...options };
  }

  /** Null while it doesn't run. */
  get running(): Readonly<RunningServer> | null {
    return this.#running;
  }

  /** Starts it where it doesn't run. */
  async describe(): Promise<Pick<RunningServer, "tools" | "version">> {
    return this.#use(async ({ tools, version }) => ({ tools, version }));
  }

  /** Rejects with the tool's own reason, and when the server ends meanwhile: the next call starts it anew. */
  callTool(name: string, toolArguments: Record<string, unknown>): Promise<string> {
    return this.#use(async ({ client }) => {
      const timeout = this.#options.longestCallMs;
      const result = await client.callTool({ name, arguments: toolArguments }, undefined, { timeout }).catch((error: unknown) => {
        const { code } = error as { code?: number };
        // A tool that is still busy can't be relied on for the next call, so the whole server
        // goes. Other calls at work on it fail as well.
        if (code === isTooLate) void this.close();
        throw code === isTooLate ? new Error(`The tool gave no answer within ${timeout / 1000} s.`, { cause: error })
          : code === hasEnded ? new Error("The analysis server has ended during the call. The next call starts it again.", { cause: error })
          : error;
      });
      const text = (result.content as { text?: string }[]).map((part) => part.text ?? "").join("\n");
      if (result.isError) throw new Error(text.replace(/^MCP error -?\d+: /, ""));
      return text;
    });
  }

  async close(): Promise<void> {
    clearTimeout(this.#idleTimer);
    const server = this.#server;
    // Forgotten before the wait, so a call that comes during the closing starts a new server and
    // doesn't get the dying one.
    this.#forget(server);
    await server?.then(({ client }) => client.close(), () => {});
  }

  async #use<Result>(work: (server: RunningServer) => Promise<Result>): Promise<Result> {
    clearTimeout(this.#idleTimer);
    this.#callsAtWork += 1;
    try {
      return await work(await (this.#server ?? this.#start()));
    } finally {
      this.#callsAtWork -= 1;
      // The idle time counts from the end of the last call: with two at work, the first to finish
      // sets no timer. `unref` keeps the timer from holding up the end of the studio.
      if (this.#callsAtWork === 0) this.#idleTimer = setTimeout(() => void this.close(), this.#options.idleMs).unref();
    }
  }

  #start(): Promise<RunningServer> {
    const server: Promise<RunningServer> = this.#connect(() => this.#forget(server));
    this.#server = server;
    server.then((running) => {
      // While it was connecting, `close` may have dropped this server or a later call replaced it.
      // It must not then be shown as the running one.
      if (this.#server === server) this.#running = running;
    }, () => this.#forget(server));
    return server;
  }

  async #connect(onEnded: () => void): Promise<RunningServer> {
    const { program } = this.#options;
    if (!existsSync(program)) throw new Error("The analysis server isn't built. Build the studio again.");
    const [{ Client }, { StdioClientTransport }] = await Promise.all([
      import("@modelcontextprotocol/sdk/client/index.js"), import("@modelcontextprotocol/sdk/client/stdio.js"),
    ]);
    // What a killed server leaves there may hold somebody's records.
    const folder = mkdtempSync(join(tmpdir(), "vesk-"));
    const transport = new StdioClientTransport({ command: process.execPath, args: [program], env: { TMPDIR: folder, TEMP: folder } });
    const client = new Client({ name: "studio", version: "1.0.0" });
    client.onclose = () => {
      onEnded();
      rmSync(folder, { recursive: true, force: true });
    };
    await client.connect(transport);
    const { tools } = await client.listTools();
    // The report tool isn't offered with the others, though `callTool` can still reach it by name.
    const offered = tools.filter(({ name }) => name !== reportTool);
    return { client, pid: transport.pid, version: client.getServerVersion()?.version ?? "", tools: offered };
  }

  /** Another one may run by now. */
  #forget(server: Promise<RunningServer> | undefined): void {
    // An old server's end can be noticed after its successor has started. Without this check it
    // would wipe out the new one.
    if (this.#server !== server) return;
    this.#server = undefined;
    this.#running = null;
  }
}
