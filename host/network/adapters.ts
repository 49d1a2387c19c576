/*
 * Lists the network adapters that have an outside IPv4 address, with their IPv6 addresses beside
 * it. On Linux, further figures are read from the system's files under /sys/class/net; elsewhere
 * the adapter's name serves as its description.
 */
import { existsSync, readFileSync } from "node:fs";
import { networkInterfaces } from "node:os";
import type { NetworkAdapter } from "#common/operations/network-operations.ts";

/** The connections of this machine that have an address of their own, loopback aside. */
export function listAdapters(): NetworkAdapter[] {
  return Object.entries(networkInterfaces()).flatMap(([adapterName, addresses = []]) => {
    // Takes the first IPv4 address only; an adapter with IPv6 alone is left out.
    const own = addresses.find(({ family, internal }) => family === "IPv4" && !internal);
    if (!own) return [];
    const { address: sourceIp, netmask, mac } = own;
    const ipv6 = addresses.filter(({ family }) => family === "IPv6").map(({ address }) => address);
    const figures = process.platform === "linux" ? linuxFigures(adapterName) : { description: adapterName };
    return [{ adapterName, sourceIp, netmask, mac, ipv6, ...figures }];
  });
}

function linuxFigures(adapterName: string): { description: string; [figure: string]: unknown } {
  const folder = `/sys/class/net/${adapterName}`;
  const read = (file: string) => {
    try {
      return readFileSync(`${folder}/${file}`, "utf8").trim();
    } catch {
      // A virtual adapter has no speed, for one.
      return undefined;
    }
  };
  const number = (file: string) => {
    // A file that can't be read counts as -1, so it ends as undefined, as do negative figures and
    // text that is no number. A zero is kept.
    const figure = Number(read(file) ?? -1);
    return figure >= 0 ? figure : undefined;
  };
  // Only counts when the adapter has a device entry; without one it is called virtual.
  const hardware = existsSync(`${folder}/wireless`) ? "Wi-Fi" : "Ethernet";
  return {
    description: existsSync(`${folder}/device`) ? hardware : "Virtual",
    state: read("operstate"),
    mtu: number("mtu"),
    speedMbps: number("speed"),
    receivedBytes: number("statistics/rx_bytes"),
    sentBytes: number("statistics/tx_bytes"),
  };
}
