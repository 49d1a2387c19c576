import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { appBuildVersion } from "#settings/brand-config.ts";

declare global {
  interface Window {
    VyraNativeHardware?: { getAppVersion?(): string };
  }
}

/** Versions that say nothing: older builds gave them to every installation. */
const placeholders = new Set(["", "1.0.0", "1.0.5"]);

export function isRealVersion(version: string | undefined): version is string {
  return version !== undefined && !placeholders.has(version);
}

/** The version that this installation reports everywhere. */
export function resolveAppVersion(): string {
  const phones = [getPhoneBridge, () => window.VyraNativeHardware];
  const versions = phones.map((phone) => {
    try {
      return phone()?.getAppVersion?.().trim();
    } catch {
      return undefined;
    }
  });
  // A system's own number, and not the studio's.
  return versions.find((version) => isRealVersion(version) && !version.startsWith("34.")) ?? appBuildVersion;
}
