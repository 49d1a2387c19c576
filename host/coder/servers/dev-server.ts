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
  portHint: number | undefined;
  renewal: Renewal;
}

/** The server of one folder, from its start to its end. */
export class DevServer {
  readonly runner: RunningServer;
  readonly scriptName: string | undefined;
  readonly renewal: Renewal;
  portHint: number | undefined;
  /** Since then it runs what its files held; 0 while it comes up. */
  upSince = 0;
  /** They have changed since. */
  isOutdated = false;
  hasEnded = false;
  readonly #log: OutputLog;

  constructor({ runner, log, scriptName, portHint, renewal }: StartedServer) {
    this.runner = runner;
    this.scriptName = scriptName;
    this.portHint = portHint;
    this.renewal = renewal;
    this.#log = log;
    void runner.ended.then(() => void (this.hasEnded = true));
  }

  get namesAddress(): boolean {
    return this.portHint !== undefined || findServerAddress(this.#log.text()) !== undefined;
  }

  /** Undefined while nothing listens there. */
  async address(): Promise<string | undefined> {
    const address = findServerAddress(this.#log.text()) ?? (this.portHint && `http://localhost:${this.portHint}/`);
    return address && (await isListening(new URL(address))) ? address : undefined;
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
