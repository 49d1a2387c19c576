/*
 * Collects the addresses at which the computer at home may answer, from given candidates, the
 * pairing and the device list. Each address is first brought into one form, so that duplicates can
 * be recognized. It is then sorted by the way it leads, which is read from the address alone and
 * not from the source it came from.
 */
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { doorPort } from "#common/fleet/door-protocol.ts";
import { hostOf } from "#common/net/address.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { loadHomeBasePairing, type HomeBasePairing } from "./home-base-pairing.ts";

export type HomeBaseTransport = "lan" | "tailscale" | "tunnel";

interface CandidateSources {
  /** Missing: the stored one. */
  pairing?: HomeBasePairing | null | undefined;
  candidates?: readonly string[] | undefined;
  fleetDevices?: readonly FleetDevice[] | undefined;
}

const order: readonly HomeBaseTransport[] = ["lan", "tailscale", "tunnel"];

/** By which way an address leads to the computer at home. */
export function classifyHomeBaseTransport(address: string): HomeBaseTransport {
  const url = URL.parse(address);
  if (!url) return "lan";
  const host = hostOf(url);
  const [, first, second] = /^(\d{1,3})\.(\d{1,3})\.\d{1,3}\.\d{1,3}$/.exec(host) ?? [];
  if (first === "100" && Number(second) >= 64 && Number(second) <= 127) return "tailscale";
  return url.protocol === "https:" || host.endsWith(".trycloudflare.com") || isMakers(host) ? "tunnel" : "lan";
}

/** Where the computer may answer, the nearest ways first. */
export function buildHomeBaseCandidates({ pairing = loadHomeBasePairing(), candidates = [], fleetDevices = [] }: CandidateSources = {}): string[] {
  const computers = fleetDevices.filter(({ isThisDevice, os }) => !isThisDevice && os !== "android" && os !== "ios");
  const addresses = [
    ...candidates,
    ...(pairing ? [...pairing.lanUrls, ...pairing.tailscaleUrls, pairing.hostOrigin, pairing.tunnelUrl] : []),
    ...computers.flatMap(({ ip, endpoint, tunnelUrl }) => [
      /^(?:\d{1,3}\.){3}\d{1,3}$/.test(ip) && ip !== "127.0.0.1" ? `http://${ip}:${doorPort}` : "", endpoint, tunnelUrl,
    ]),
  ].flatMap((address) => normalize(address) ?? []);
  // Within one way the order of the sources stays, and of duplicates the first is kept.
  return [...new Set(order.flatMap((transport) => addresses.filter((address) => classifyHomeBaseTransport(address) === transport)))];
}

/** Null for what isn't reached by HTTP, as "cloud://…". */
export function normalize(address: string | null | undefined): string | null {
  const url = URL.parse(address?.trim() ?? "");
  return url && /^https?:$/.test(url.protocol) ? `${url.origin}${url.pathname.replace(/\/+$/, "")}` : null;
}

function isMakers(host: string): boolean {
  const maker = URL.parse(BrandConfig.activeCloudGatewayUrl)?.hostname;
  // The dot keeps out hosts that merely end in the same letters.
  return maker !== undefined && (host === maker || host.endsWith(`.${maker}`));
}
