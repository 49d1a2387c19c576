import { networkInterfaces, type NetworkInterfaceInfo } from "node:os";

/** One for each local network that this computer is in. */
export function ownAddresses(): NetworkInterfaceInfo[] {
  return Object.values(networkInterfaces()).flatMap((addresses = []) => addresses.filter(({ family, internal }) => family === "IPv4" && !internal));
}
