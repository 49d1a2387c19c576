import { meantByName } from "./text/holds-words.ts";
import type { FoundDevice, PairedDevice } from "./operations/smart-device-operations.ts";

/** The devices that a scan has found, then those that it hasn't: they may be off. */
export function withFoundDevices(known: readonly PairedDevice[], found: readonly FoundDevice[], now: number): PairedDevice[] {
  return [...found.map((device) => asPaired(device, now)), ...known.filter(({ id }) => !found.some((device) => device.id === id))];
}

export function asPaired({ id, name, brand, type, ip, port, mac }: FoundDevice, now: number): PairedDevice {
  return { id, name, brand, type, ip, port, ...(mac && { mac }), connectionType: brand === "android_adb" ? "adb" : "lan", status: "online", lastSeen: now };
}

const anyTelevision = /^(?:(?:the|my|our)\s+)?(?:(?:smart\s+)?(?:tv|television|telly))?$/i;

/** Those that a name or an address can mean. "The TV" is any, whatever the maker calls it. */
export function devicesMeant(devices: readonly PairedDevice[], wanted: string): PairedDevice[] {
  const name = wanted.trim();
  const there = devices.filter(({ ip }) => ip === name);
  if (there.length > 0) return there;
  const named = name ? meantByName(devices, name) : [];
  return named.length > 0 || !anyTelevision.test(name) ? named : devices.filter(({ type }) => type === "tv");
}
