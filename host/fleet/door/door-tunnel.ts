import { QuickTunnel } from "../../bridge/quick-tunnel.ts";
import type { RunningPrograms } from "../../programs/running-programs.ts";
import type { DoorServer } from "./door-server.ts";

/** Leads to the door from anywhere, by https: only then a phone's browser lends its microphone. It ends at the door and nowhere else. */
export class DoorTunnel {
  readonly #server: DoorServer;
  readonly #onChange: () => void;
  readonly #tunnel: QuickTunnel;
  #url = "";

  constructor(programs: RunningPrograms, server: DoorServer, onChange: () => void) {
    this.#server = server;
    this.#onChange = onChange;
    this.#tunnel = new QuickTunnel(programs, { onEnd: () => void this.close() });
  }

  /** Only where the owner has the program for it. */
  get canOpen(): boolean {
    return this.#tunnel.isInstalled;
  }

  /** "" while it is closed. */
  get url(): string {
    return this.#url;
  }

  async open(): Promise<void> {
    const port = await this.#server.openTunnelEnd();
    try {
      this.#url = await this.#tunnel.start(`http://127.0.0.1:${port}`);
      this.#server.tunnelHost = new URL(this.#url).host;
      this.#onChange();
    } catch (error) {
      await this.close();
      throw error;
    }
  }

  async close(): Promise<void> {
    const wasOpen = this.#url !== "";
    this.#url = "";
    this.#server.tunnelHost = "";
    await Promise.all([this.#tunnel.stop(), this.#server.closeTunnelEnd()]);
    if (wasOpen) this.#onChange();
  }
}
