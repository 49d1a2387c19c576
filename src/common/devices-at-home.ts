import { meantByName } from "./text/meant-by-name.ts";
import type { FoundDevice, PairedDevice } from "./operations/smart-device-operations.ts";

/** The devices that a scan has found, then those that it hasn't: they may be off. */
export function withFoundDevices(known: readonly PairedDevice[], found: readonly FoundDevice[], now: number): PairedDevice[] {
  return [...found.map((device) => asPaired(device, now)), ...known.filter((device) => !foundAgain(device, found))];
}

/** Routers give a device another address now and then. */
export function foundAgain({ id, mac }: Pick<PairedDevice, "id" | "mac">, found: readonly FoundDevice[]): FoundDevice | undefined {
  return found.find((device) => device.mac !== undefined && device.mac === mac) ?? found.find((device) => device.id === id);
}

export function asPaired({ id, name, brand, type, ip, port, mac }: FoundDevice, now: number): PairedDevice {
  return { id, name, brand, type, ip, port, ...(mac && { mac }), connectionType: brand === "android_adb" ? "adb" : "lan", status: "online", lastSeen: now };
}

const kindWords = /\b(?:smart\s+)?(?:tv|television|telly)\b/gi;

/**
 * Those that a name or an address can mean. "The living room TV" may be called "Living room", and "the TV" is the owner's usual one, or any, whatever
 * the maker calls it.
 */
export function devicesMeant(devices: readonly PairedDevice[], wanted: string, usualIp = ""): PairedDevice[] {
  const name = wanted.trim();
  const there = devices.filter((device) => device.ip === name || device.name === name);
  if (there.length > 0) return there;
  const place = name.replace(kindWords, " ");
  if (name && place === name) return meantByName(devices, place);
  const televisions = devices.filter(({ type }) => type === "tv");
  const meant = meantByName(televisions, place);
  const usual = meant.length === televisions.length ? meant.find(({ ip }) => ip !== undefined && ip === usualIp) : undefined;
  return usual ? [usual] : meant;
}
