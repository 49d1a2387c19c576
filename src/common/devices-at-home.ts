import type { FoundDevice, PairedDevice } from "./operations/smart-device-operations.ts";

/** The devices that a scan has found, then those that it hasn't: they may be off. */
export function withFoundDevices(known: readonly PairedDevice[], found: readonly FoundDevice[], now: number): PairedDevice[] {
  return [...found.map((device) => asPaired(device, now)), ...known.filter(({ id }) => !found.some((device) => device.id === id))];
}

export function asPaired({ id, name, brand, type, ip, port, mac }: FoundDevice, now: number): PairedDevice {
  return { id, name, brand, type, ip, port, ...(mac && { mac }), connectionType: brand === "android_adb" ? "adb" : "lan", status: "online", lastSeen: now };
}
