import { networkInterfaces, type NetworkInterfaceInfo } from "node:os";

/** One for each local network that this computer is in, with the adapter's name. */
export function ownAddresses(): (NetworkInterfaceInfo & { adapter: string })[] {
  return Object.entries(networkInterfaces()).flatMap(([adapter, addresses = []]) =>
    addresses.filter(({ family, internal }) => family === "IPv4" && !internal).map((address) => ({ ...address, adapter })));
}
