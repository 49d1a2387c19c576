import { createSocket } from "node:dgram";
import { ownAddresses } from "../network/own-addresses.ts";

const wakePort = 9;

/** Six times 255, then the device's address sixteen times: its network card waits for exactly this. Null for what is no such address. */
export function wakePacket(mac: string): Buffer | null {
  // "a4bb.6d12.3456" and "A4BB6D123456" as well.
  const bytes = mac.replace(/[\s:.-]/g, "");
  return /^[\da-f]{12}$/i.test(bytes) ? Buffer.from("ff".repeat(6) + bytes.repeat(16), "hex") : null;
}

/** Nobody answers, so it isn't known whether the device wakes. */
export async function sendWakePacket(packet: Buffer): Promise<void> {
  const socket = createSocket("udp4");
  try {
    await new Promise<void>((resolve, reject) => socket.once("error", reject).bind(0, resolve));
    socket.setBroadcast(true);
    const sent = await Promise.all(broadcastAddresses().map((address) => new Promise<boolean>((resolve) => socket.send(packet, wakePort, address, (error) => resolve(!error)))));
    if (!sent.some(Boolean)) throw new Error("This computer is in no network.");
  } finally {
    socket.close();
  }
}

/** With several networks, the general one reaches only the first of them. */
function broadcastAddresses(): string[] {
  const ofNetwork = ownAddresses().map(({ address, netmask }) => {
    const mask = netmask.split(".").map(Number);
    return address.split(".").map((part, index) => Number(part) | (~(mask[index] ?? 255) & 255)).join(".");
  });
  return ["255.255.255.255", ...ofNetwork];
}
