import { createId } from "#common/ids.ts";
import { keyValueStore } from "./storage/key-value-store.ts";

const accountEmailKey = "daravor_account_email";
const deviceInstallIdKey = "daravor_device_install_id";
const idWithoutStore = "rut_arethtikn_hxfvlng34";

/** The owner's e-mail as stored, or "" when none is known. */
export function getAccountEmail(): string {
  return keyValueStore.read(accountEmailKey)?.trim() ?? "";
}

export function setAccountEmail(email: string): void {
  keyValueStore.write(accountEmailKey, email);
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
