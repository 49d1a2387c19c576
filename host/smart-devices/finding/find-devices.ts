/*
 * Asks three sources at once for devices in the local network: SSDP, Bonjour and the list of
 * Android devices. An SSDP answer needs a second step, because name and maker stand in a
 * description that the device serves over HTTP. The results are then merged into one entry per IP
 * address, where the order of the sources decides which entry stays.
 */
import type { Service } from "bonjour-service";
import type { EventEmitter } from "node:events";
import { isIPv4 } from "node:net";
import type { FoundDevice } from "#common/operations/smart-device-operations.ts";
import { slugOf } from "#common/text/slug-of.ts";
import { listNeighbors } from "../../network/neighbors.ts";
import { decodeEntities } from "../../page-fetch/html-entities.ts";
import { listAndroidDevices } from "../televisions/android-device.ts";
import { askNetwork, type NetworkAnswer } from "./ask-network.ts";

/**
 * Both searches listen this long side by side, so it counts once.
 */
const waitMs = 2_500;
/**
 * For one description. All are fetched together, so they add about 1.5 seconds at most to the 2.5
 * of the question.
 */
const describeMs = 1_500;
const longestDescription = 100_000;
const longestName = 60;

const lgKind = "urn:lge-com:service:webos-second-screen:1";
/** Nearly every television that shows what a phone sends it. */
const castKind = "urn:dial-multiscreen-org:service:dial:1";

const announced: readonly (readonly [service: string, device: Pick<FoundDevice, "brand" | "type">])[] = [
  ["home-assistant", { brand: "home_assistant", type: "hub" }],
  ["adb", { brand: "android_adb", type: "tv" }],
  ["adb-tls-connect", { brand: "android_adb", type: "tv" }],
];

/** Televisions and hubs in the local network. Those that the studio can work itself come first; each device once. */
export async function findDevices(): Promise<FoundDevice[]> {
  const [answers, services, connected] = await Promise.all([
    askNetwork([lgKind, castKind], waitMs).then(describeAll), listenForServices(), listAndroidDevices(),
  ]);
  // Null counts as no neighbors; the devices are then listed without a mac.
  const neighbors = await listNeighbors() ?? [];
  const byAddress = new Map<string, FoundDevice>();
  const isLg = ({ brand }: FoundDevice) => brand === "lg";
  // The first entry for an address stays. LG answers are in the list twice, and the second time
  // changes nothing; the first puts them ahead of a cast answer from the same television.
  for (const device of [...connected, ...services, ...answers.filter(isLg), ...answers]) {
    const mac = neighbors.find(({ ip }) => ip === device.ip)?.mac;
    if (!byAddress.has(device.ip)) byAddress.set(device.ip, { ...device, ...(mac && { mac }) });
  }
  return [...byAddress.values()];
}

async function describeAll(answers: readonly NetworkAnswer[]): Promise<FoundDevice[]> {
  // A device may answer once for each kind and each of this computer's addresses. Answers with the
  // same location are fetched once.
  const places = new Map(answers.map((answer) => [answer.location.href, answer]));
  return Promise.all([...places.values()].map(async ({ ip, location, kind }): Promise<FoundDevice> => {
    const description = await readDescription(location);
    // A missing element, or one of more than 200 characters, gives an empty text. Entities are
    // decoded before the name is cleaned, so that an encoded line break is caught too.
    const text = (name: string) => shownName(decodeEntities(new RegExp(`<${name}>([^<]{1,200})</${name}>`).exec(description)?.[1] ?? ""));
    const maker = text("manufacturer");
    // The word has to end after "lg": "LG Electronics" counts, "LGX" doesn't.
    const brand = kind === lgKind || /^lg\b/i.test(maker) ? "lg" : slugOf(maker) || "unknown";
    // A URL leaves out the default port of http, so an empty port means 80.
    return { id: `tv_${ip}`, name: text("friendlyName") || `Television at ${ip}`, brand, type: "tv", ip, port: Number(location.port) || 80 };
  }));
}

async function readDescription(location: URL): Promise<string> {
  try {
    // The location was accepted because it lies on the device that answered; a redirect could lead
    // elsewhere and therefore counts as a failure. The device is still listed then, under a name
    // made from its address.
    const answer = await fetch(location, { signal: AbortSignal.timeout(describeMs), redirect: "error" });
    // A missing length reads as 0 and passes, so the text is cut afterwards as well.
    if (!answer.ok || Number(answer.headers.get("content-length")) > longestDescription) return "";
    return (await answer.text()).slice(0, longestDescription);
  } catch {
    return "";
  }
}

async function listenForServices(): Promise<FoundDevice[]> {
  const found: FoundDevice[] = [];
  const { Bonjour } = await import("bonjour-service");
  // Bound to the group's own address, it hears nothing on some systems.
  const network = new Bonjour({ bind: "0.0.0.0" } as object, () => {});
  // Another program may keep the port for itself, and no network may be there: then nobody is found.
  (network as unknown as { server: { mdns: EventEmitter } }).server.mdns.on("error", () => {});
  for (const [type, { brand, type: deviceType }] of announced) {
    network.find({ type }, (service: Service) => {
      // A service may announce IPv6 addresses too. Without an IPv4 one the sender's address is
      // tried, and if that isn't IPv4 either, the service is left out.
      const ip = service.addresses?.find((address) => isIPv4(address)) ?? service.referer?.address ?? "";
      if (isIPv4(ip)) found.push({ id: `${deviceType}_${ip}`, name: shownName(service.name) || ip, brand, type: deviceType, ip, port: service.port });
    });
  }
  await new Promise((resolve) => setTimeout(resolve, waitMs));
  await new Promise<void>((resolve) => network.destroy(() => resolve()));
  return found;
}

/** Whoever is in the network can call a device as he likes. */
function shownName(name: string): string {
  return name.replace(/[\p{Cc}\p{Cf}\u2028\u2029]+/gu, " ").trim().slice(0, longestName);
}
