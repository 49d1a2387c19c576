import { z } from "zod";
import { doorTokenHeader } from "#common/fleet/door-names.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

const texts = entriesOf(z.string());

const pairingSchema = z.object({
  /** What the computer knows this phone by. */
  fleetToken: z.string(),
  deviceId: z.string(),
  deviceName: z.string(),
  lanUrls: texts,
  tailscaleUrls: texts,
  /** The address that answered last. */
  hostOrigin: z.string().optional(),
  tunnelUrl: z.string().nullable().catch(null),
  email: z.string().optional(),
  /** The computer itself. */
  studio: z.object({ id: z.string(), name: z.string(), os: z.string(), appVersion: z.string() }).optional().catch(undefined),
});

/** The computer that a phone belongs to. */
export type HomeBasePairing = z.infer<typeof pairingSchema>;

const pairing = storedRecord<HomeBasePairing | null>({ key: "daravor_mobile_fleet_pair", schema: pairingSchema.nullable(), initial: null });

export function loadHomeBasePairing(): HomeBasePairing | null {
  return pairing.getState();
}

/** This page has no host of its own, and a computer that does the work. */
export function isPairedPhone(): boolean {
  return getShellBridge() === null && Boolean(pairing.getState()?.studio);
}

/** What lets a phone in at its computer. No other address gets any. */
export function headersForHome(address: string): Record<string, string> {
  const home = pairing.getState();
  const isHome = home && [home.hostOrigin, home.tunnelUrl, ...home.lanUrls, ...home.tailscaleUrls].some((known) => known && URL.parse(known)?.origin === URL.parse(address)?.origin);
  return isHome ? { [doorTokenHeader]: home.fleetToken } : {};
}

/** False where the browser keeps nothing. */
export function saveHomeBasePairing(next: HomeBasePairing | null): boolean {
  return pairing.update(() => next);
}
