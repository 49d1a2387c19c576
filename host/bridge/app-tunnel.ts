import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isLoopbackHost } from "#common/net/private-address.ts";
import type { PublicApp } from "#common/operations/bridge-operations.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { QuickTunnel } from "./quick-tunnel.ts";

/** Makes an app public that the owner works on. */
export class AppTunnel {
  readonly #tunnel: QuickTunnel;
  readonly #listeners = new Set<() => void>();
  #open: PublicApp | null = null;

  constructor(programs: RunningPrograms) {
    this.#tunnel = new QuickTunnel(programs, {
      // A development server answers only to its own name.
      argsFor: (target) => ["--http-host-header", new URL(target).host],
      onEnd: () => this.#show(null),
    });
  }

  get isInstalled(): boolean {
    return this.#tunnel.isInstalled;
  }

  /** What is public at this moment, whichever window has made it so. */
  get open(): PublicApp | null {
    return this.#open;
  }

  /** Gives back what ends it. */
  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  async start(address: string): Promise<string> {
    const target = targetOf(address);
    // The one before ends with the start, also where this one fails.
    if (this.#open?.target !== target) this.#show(null);
    const url = await this.#tunnel.start(target);
    this.#show({ target, url });
    return url;
  }

  async stop(): Promise<void> {
    await this.#tunnel.stop();
    this.#show(null);
  }

  #show(open: PublicApp | null): void {
    this.#open = open;
    for (const listener of this.#listeners) listener();
  }
}

/** Throws for what must not become public. */
function targetOf(address: string): string {
  const parsed = parseWebAddress(address);
  if (!parsed || !isLoopbackHost(hostOf(parsed))) throw new Error("Only a server of this computer can be made public.");
  if (checkNavigationBlocklist(parsed.href)) throw new Error(`Port ${parsed.port} belongs to the studio or its tools, and stays on this computer.`);
  return parsed.origin;
}
