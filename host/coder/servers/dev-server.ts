import { connect } from "node:net";
import type { DevServerReply } from "#common/operations/coder-operations.ts";
import type { Renewal } from "./how-pages-renew.ts";
import type { OutputLog } from "../output-log.ts";
import { findServerAddress } from "./server-address.ts";

const recentLines = 40;

/** A program with all that it starts, or plain pages, which need none. */
export interface RunningServer {
  pid?: number | undefined;
  ended: Promise<unknown>;
  end(): Promise<void>;
}

interface StartedServer {
  runner: RunningServer;
  log: OutputLog;
  scriptName: string | undefined;
  /** What has started it instead of a script. */
  line?: string | undefined;
  /** Either of them, as it was run. Plain pages have none. */
  startedBy?: string;
  portHint: number | undefined;
  renewal: Renewal;
  /** Where it is known to answer, whatever it prints. */
  knownAddress?: string;
  /** Whether it is this server that answers there: it may name any address. */
  answersAt?: (port: number) => Promise<boolean>;
}

/** The server of one folder, from its start to its end. */
export class DevServer {
  readonly runner: RunningServer;
  readonly scriptName: string | undefined;
  readonly line: string | undefined;
  readonly startedBy: string;
  readonly renewal: Renewal;
  portHint: number | undefined;
  /** Since then it runs what its files held; 0 while it comes up. */
  upSince = 0;
  /** They have changed since. */
  isOutdated = false;
  hasEnded = false;
  readonly #log: OutputLog;
  readonly #knownAddress: string | undefined;
  readonly #answersAt: (port: number) => Promise<boolean>;
  readonly #own = new Map<string, Promise<boolean>>();
  /** The address that it has named, where another program answers. */
  foreignAddress = "";

  constructor({ runner, log, scriptName, line, startedBy = "", portHint, renewal, knownAddress, answersAt = async () => true }: StartedServer) {
    this.runner = runner;
    this.scriptName = scriptName;
    this.line = line;
    this.startedBy = startedBy;
    this.portHint = portHint;
    this.renewal = renewal;
    this.#log = log;
    this.#knownAddress = knownAddress;
    this.#answersAt = answersAt;
    void runner.ended.then(() => void (this.hasEnded = true));
  }

  get printsAddress(): boolean {
    return findServerAddress(this.#log.text()) !== undefined;
  }

  get namesAddress(): boolean {
    return this.portHint !== undefined || this.printsAddress;
  }

  /** Undefined while it doesn't listen there. */
  async address(): Promise<string | undefined> {
    const address = this.#knownAddress ?? findServerAddress(this.#log.text()) ?? (this.portHint && `http://localhost:${this.portHint}/`);
    if (!address || !(await isListening(new URL(address)))) return undefined;
    const { port } = new URL(address);
    const isOwn = this.#own.get(port) ?? this.#answersAt(Number(port));
    this.#own.set(port, isOwn);
    this.foreignAddress = (await isOwn) ? "" : address;
    return this.foreignAddress ? undefined : address;
  }

  async end(): Promise<void> {
    await this.runner.end();
    await this.runner.ended;
  }

  failure(error: string): Pick<DevServerReply, "error" | "recentLogs"> & { ok: false } {
    return { ok: false, error, recentLogs: this.#log.text().split(/\r?\n/).filter((line) => line.trim()).slice(-recentLines) };
  }
}

export function isListening({ hostname, port }: URL): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect({ host: hostname.replace(/^\[|\]$/g, ""), port: Number(port), timeout: 1000 });
    const settle = (isOpen: boolean) => {
      socket.destroy();
      resolve(isOpen);
    };
    socket.once("connect", () => settle(true)).once("timeout", () => settle(false)).once("error", () => settle(false));
  });
}
