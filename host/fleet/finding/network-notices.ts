import type { EventEmitter } from "node:events";
import { setTimeout as pause } from "node:timers/promises";
import type { Bonjour, Service } from "bonjour-service";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isPrivateHost } from "#common/net/private-address.ts";
import { doorPort } from "#common/fleet/door-protocol.ts";

const type = "daravor";
/** Packets get lost in a Wi-Fi, and a studio that has just opened its door may miss the first question. */
const askAgainMs = [0, 300, 300];
const lastWaitMs = 300;
const mostAddresses = 32;

/** How the doors in a local network tell of themselves. Anybody there can say anything: what is heard is an address to ask, no more. */
export class NetworkNotices {
  #network: Bonjour | null = null;
  #notice: Service | null = null;
  #isWanted = false;
  #lastChange = Promise.resolve();
  #search: Promise<string[]> | null = null;

  /** None takes the notice back. */
  publish(name: string, addresses: readonly string[]): Promise<void> {
    this.#isWanted = addresses.length > 0;
    this.#lastChange = this.#lastChange.then(async () => {
      await this.#takeBack();
      if (addresses.length === 0) return this.#closeUnneeded();
      const network = await this.#open();
      this.#notice = network.publish({ name, type, port: doorPort, txt: { doors: addresses.join() }, probe: false, disableIPv6: true });
    }).catch(() => {});
    return this.#lastChange;
  }

  /** The addresses of doors, as they are told within a second. */
  listen(): Promise<string[]> {
    this.#search ??= this.#listen().finally(() => {
      this.#search = null;
      this.#closeUnneeded();
    });
    return this.#search;
  }

  async #listen(): Promise<string[]> {
    const browser = (await this.#open()).find({ type });
    for (const waitMs of askAgainMs) {
      await pause(waitMs);
      browser.update();
    }
    await pause(lastWaitMs);
    browser.stop();
    const addresses = browser.services.flatMap(({ txt, addresses: own = [] }) => [...String(txt?.doors ?? "").split(","), ...own]);
    return [...new Set(addresses.filter(isNeighbour))].slice(0, mostAddresses);
  }

  #closeUnneeded(): void {
    if (this.#isWanted || this.#search) return;
    this.#network?.destroy();
    this.#network = null;
  }

  async #open(): Promise<Bonjour> {
    if (this.#network) return this.#network;
    const { Bonjour } = await import("bonjour-service");
    // Where it is bound to the group's own address, some systems deliver nothing.
    const options = { bind: "0.0.0.0" } as object;
    const network = (this.#network ??= new Bonjour(options, () => {}));
    // Another program may keep the port for itself, and no network may be there: then nobody is found.
    (network as unknown as { server: { mdns: EventEmitter } }).server.mdns.on("error", () => {});
    return network;
  }

  #takeBack(): Promise<void> {
    const notice = this.#notice;
    this.#notice = null;
    return new Promise((resolve) => (notice ? notice.stop(() => resolve()) : resolve()));
  }
}

function isNeighbour(address: string): boolean {
  const parsed = /^[\d.]+$/.test(address) ? parseWebAddress(`http://${address}`) : null;
  return parsed !== null && isPrivateHost(hostOf(parsed));
}
