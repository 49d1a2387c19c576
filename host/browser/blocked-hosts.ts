import { hostOf } from "#common/net/address.ts";

interface Block {
  hosts: readonly string[];
  /** It may lie below one of them. */
  allowedOrigin: string;
}

/** Hosts that no page may reach at the moment, with whatever kind of request. */
export class BlockedHosts {
  /** By who has asked for it. */
  readonly #blocks = new Map<string, Block>();
  readonly #browsers = new Set<() => Promise<void>>();

  /** Ends when it holds in all browsers. */
  async block(by: string, { hosts, allowedOrigin }: Block): Promise<void> {
    this.#blocks.set(by, { hosts: hosts.filter((host) => /^[\w.-]+$/.test(host)), allowedOrigin });
    await this.#tellBrowsers();
  }

  async release(by: string): Promise<void> {
    if (this.#blocks.delete(by)) await this.#tellBrowsers();
  }

  includes(address: string): boolean {
    const url = URL.parse(address);
    const host = url ? hostOf(url) : "";
    return [...this.#blocks.values()].some(({ hosts, allowedOrigin }) =>
      url?.origin !== URL.parse(allowedOrigin)?.origin && hosts.some((blocked) => host === blocked || host.endsWith(`.${blocked}`)));
  }

  /** What to look at more closely. */
  get urlPatterns(): string[] {
    return [...this.#blocks.values()].flatMap(({ hosts }) => hosts.flatMap((host) => [`*://${host}*`, `*://*.${host}*`]));
  }

  /** Gives back what ends it. */
  onChange(listener: () => Promise<void>): () => void {
    this.#browsers.add(listener);
    return () => this.#browsers.delete(listener);
  }

  async #tellBrowsers(): Promise<void> {
    await Promise.all([...this.#browsers].map((tell) => tell()));
  }
}
