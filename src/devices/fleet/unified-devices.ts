import type { FleetDevice, GoogleProfileDevice } from "#common/fleet/fleet-device.ts";
import { isRealVersion, resolveAppVersion } from "./app-version.ts";
import { nameOf } from "./fleet-core.ts";
import type { FleetState, UnifiedDeviceEntry } from "./fleet-types.ts";

const staleAfterMs = 120_000;
/** What an account calls this very computer. */
const ownNames = new Set(["windows", "windows pc", "desktop", "laptop", "mac", "macbook", "linux"]);

/** Every installation, and then the devices of the account that have none. */
export function listUnifiedDevices({ activeDaraVorDevices: installed, googleAccountDevices, centralUpdateStatus: central }: FleetState): UnifiedDeviceEntry[] {
  const ownVersion = resolveAppVersion();
  const newest = isRealVersion(central?.currentVersion) ? central.currentVersion : ownVersion;
  const ownBuild = installed.find(({ isThisDevice }) => isThisDevice)?.buildTimestamp ?? 0;

  const entries = installed.map((device): UnifiedDeviceEntry => {
    const name = nameOf(device);
    const version = !device.isThisDevice && isRealVersion(device.appVersion) ? device.appVersion : ownVersion;
    const isOlder = device.buildTimestamp > 0 && ownBuild > 0 && device.buildTimestamp + staleAfterMs < ownBuild;
    const hasLatest = !device.isThisDevice && version === central?.githubLatestVersion;
    const isStale = !device.isThisDevice && (isOlder || version !== newest);
    return {
      id: device.id, name, os: device.os || "windows", deviceCategory: categoryOf(name, device.os), installed: true, status: device.status,
      isThisDevice: device.isThisDevice, appVersion: version, updateAvailable: !hasLatest && (isStale || (central?.githubUpdateAvailable ?? false)),
      activeBotName: device.activeBotName ?? "Vyra Bot (Orsela)", activeBotIcon: device.activeBotIcon ?? "✨",
      // Which bot works there, only the device itself can tell.
      ipOrStatusLabel: device.activeBotName ? `${device.ip} • ${device.activeBotIcon ?? "✨"} ${device.activeBotName}` : device.ip,
      vyraNode: device,
    };
  });
  const others = googleAccountDevices.filter((device) => !installed.some((one) => isSameDevice(one, device)));
  return [...entries, ...others.map(entryWithoutStudio)];
}

function entryWithoutStudio(device: GoogleProfileDevice): UnifiedDeviceEntry {
  return {
    id: device.id, name: device.name ?? "", os: device.os ?? "windows", deviceCategory: device.deviceCategory ?? device.category ?? "computer",
    installed: false, status: "not_installed", isThisDevice: false, ipOrStatusLabel: device.lastActive ?? "Signed into Google Profile", googleDevice: device,
  };
}

function isSameDevice(installed: FleetDevice, device: GoogleProfileDevice): boolean {
  if (installed.ip && installed.ip === device.ip) return true;
  const [one, other] = [nameOf(installed), device.name ?? ""].map((name) => name.trim().toLowerCase()) as [string, string];
  if (one && other && (one.includes(other) || other.includes(one))) return true;
  return installed.isThisDevice && installed.os === device.os && ownNames.has(other);
}

function categoryOf(name: string, os: string): string {
  // "Tabea's ThinkPad" is no tablet.
  if (os === "windows") return "computer";
  if (/\btab(?:let)?\b|pad|sm-x|sm-t/i.test(name)) return "tablet";
  return os === "android" || os === "ios" ? "phone" : "computer";
}
