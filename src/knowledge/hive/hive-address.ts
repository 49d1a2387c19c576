import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isLoopbackHost } from "#common/net/private-address.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";

const addressKey = "vyra_hive_vault_base_url_v2";

/**
 * Where the exchange is called first, without a slash at its end. "" while there is none, or while nothing may leave
 * this computer: then nothing is called, probed or queued.
 */
export function getHiveBaseUrl(): string {
  return isLocalOnly(loadSettings()) ? "" : exchangeAddress();
}

/** Whose knowledge counts here, also while nobody may call it. */
export function exchangeAddress(): string {
  return chosenHiveAddress() || BrandConfig.activeCloudGatewayUrl;
}

/** The same, and where it is called when that address is silent. */
export function hiveBaseUrls(): string[] {
  const first = getHiveBaseUrl();
  return first ? [...new Set([first, standInAddress()])].filter(Boolean) : [];
}

/** The exchange's own host, for builds that know it. */
export function standInAddress(): string {
  return readHiveAddress(import.meta.env.VITE_HIVE_HOST_URL ?? "");
}

/** What the owner has set; "" for the usual one. */
export function chosenHiveAddress(): string {
  return readHiveAddress(keyValueStore.read(addressKey) ?? "");
}

/** Takes what `readHiveAddress` gives, or "" for the usual one. False when the store is full. */
export function chooseHiveAddress(address: string): boolean {
  if (address) return keyValueStore.write(addressKey, address);
  keyValueStore.remove(addressKey);
  return true;
}

/** The origin alone; "" for an address over which others could read along. */
export function readHiveAddress(text: string): string {
  const address = text.trim() ? parseWebAddress(text) : null;
  if (!address) return "";
  return address.protocol === "https:" || isLoopbackHost(hostOf(address)) ? address.origin : "";
}
