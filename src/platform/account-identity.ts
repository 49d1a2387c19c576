import { createId } from "#common/ids.ts";
import { keyValueStore } from "./storage/key-value-store.ts";

const accountEmailKey = "daravor_account_email";
const deviceInstallIdKey = "daravor_device_install_id";
const fleetTokenKey = "svbitsv_ozluhy_ghobj_amdss_d8";
const masterAccountKey = "daravor_master_account_cache_v1";
const fleetTokenLength = 64;
const idWithoutStore = "rut_arethtikn_hxfvlng34";

/** The owner's e-mail as stored, or "" when none is known. */
export function getAccountEmail(): string {
  return keyValueStore.read(accountEmailKey)?.trim() ?? "";
}

export function setAccountEmail(email: string): void {
  keyValueStore.write(accountEmailKey, email);
}

/** In another window. Gives back what ends it. */
export function onAccountChange(listener: () => void): () => void {
  return keyValueStore.onChange(accountEmailKey, listener);
}

/** Names this installation to the cloud services; made once. */
export function getDeviceInstallId(): string {
  const known = keyValueStore.read(deviceInstallIdKey)?.trim() ?? "";
  if (known.length >= 8) return known;
  const created = createId("dev", 8);
  if (keyValueStore.write(deviceInstallIdKey, created)) return created;
  // An id that doesn't last would look like a new device on every start.
  keyValueStore.remove(deviceInstallIdKey);
  return idWithoutStore;
}

/** What proves to the fleet that this installation was paired with it; "" before that. */
export function getPairedFleetToken(): string {
  return [keyValueStore.read(fleetTokenKey)?.trim(), fleetTokenIn(keyValueStore.read(masterAccountKey))]
    .find((token) => token?.length === fleetTokenLength) ?? "";
}

function fleetTokenIn(account: string | null): string {
  try {
    const { fleetToken } = JSON.parse(account ?? "") as { fleetToken?: unknown };
    return typeof fleetToken === "string" ? fleetToken : "";
  } catch {
    return "";
  }
}
