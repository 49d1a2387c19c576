import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isLoopbackHost } from "#common/net/private-address.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { QuickTunnel } from "./quick-tunnel.ts";

/** Makes an app public that the owner works on. */
export class AppTunnel {
  readonly #tunnel: QuickTunnel;

  constructor(programs: RunningPrograms) {
    // A development server answers only to its own name.
    this.#tunnel = new QuickTunnel(programs, { argsFor: (target) => ["--http-host-header", new URL(target).host] });
  }

  get isInstalled(): boolean {
    return this.#tunnel.isInstalled;
  }

  async start(address: string): Promise<string> {
    return this.#tunnel.start(targetOf(address));
  }

  stop(): Promise<void> {
    return this.#tunnel.stop();
  }
}

/** Throws for what must not become public. */
function targetOf(address: string): string {
  const parsed = parseWebAddress(address);
  if (!parsed || !isLoopbackHost(hostOf(parsed))) throw new Error("Only a server of this computer can be made public.");
  if (checkNavigationBlocklist(parsed.href)) throw new Error(`Port ${parsed.port} belongs to the studio or its tools, and stays on this computer.`);
  return parsed.origin;
}
