import type { EventEmitter } from "node:events";
import { setTimeout as pause } from "node:timers/promises";
import type { Bonjour, Service } from "bonjour-service";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isPrivateHost } from "#common/net/private-address.ts";
import { doorPort } from "#common/fleet/door-protocol.ts";

const type = "daravor";
/** Packets get lost in a Wi-Fi, and a studio that has just opened its door may miss the first question. */
const askAgainMs = [250, 250];
const lastWaitMs = 300;
const mostAddresses = 32;

/** How the doors in a local network tell of themselves. Anybody there can say anything: what is heard is an address to ask, no more. */
export class NetworkNotices {
  #network: Bonjour | null = null;
  #notice: Service | null = null;
  #isWanted = false;
  #lastChange = Promise.resolve();
  #searches = 0;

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

  /** Tells the address of each door as soon as it is heard, for about a second. */
  async listen(onDoor: (address: string) => void): Promise<void> {
    this.#searches += 1;
    try {
      const heard = new Set<string>();
      const browser = (await this.#open()).find({ type }, ({ txt, addresses = [] }) => {
        for (const address of [...String(txt?.doors ?? "").split(","), ...addresses]) {
          if (!isNeighbour(address) || heard.has(address) || heard.size === mostAddresses) continue;
          heard.add(address);
          onDoor(address);
        }
      });
      for (const waitMs of askAgainMs) {
        await pause(waitMs);
        browser.update();
      }
      await pause(lastWaitMs);
      browser.stop();
    } finally {
      this.#searches -= 1;
      this.#closeUnneeded();
    }
  }

  #closeUnneeded(): void {
    if (this.#isWanted || this.#searches > 0) return;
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
