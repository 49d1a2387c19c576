import { parseWebAddress } from "#common/net/address.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { BrandConfig, isStoreBuild } from "#settings/brand-config.ts";
import type { UpdateOperations } from "../fleet-types.ts";

/** Whoever has asked for it hears of it first. */
const lastWordsMs = 2000;

export const selfUpdate: Pick<UpdateOperations, "selfUpdateThisDevice"> = {
  async selfUpdateThisDevice(downloadUrl = "", source = "Fleet Hub") {
    const packageAddress = isPhoneApp() ? phonePackage(downloadUrl) : "";
    if (packageAddress) {
      openPackage(packageAddress);
      return { ok: true, message: `Downloading latest Vyra Bot Android APK update from ${source}...` };
    }
    // To load the page anew would change nothing there.
    if (getShellBridge()) return { ok: false, message: "On a computer, its owner installs the new version." };
    const registrations = (await navigator.serviceWorker?.getRegistrations().catch(() => [])) ?? [];
    for (const registration of registrations) await registration.unregister().catch(() => false);
    setTimeout(reloadWhenIdle, lastWordsMs);
    return { ok: true, message: "Reloading web/tablet app to latest version..." };
  },
};

function isPhoneApp(): boolean {
  return !isStoreBuild && location.origin.includes("localhost") && (getPhoneBridge() !== null || /android|sm-x|sm-t|galaxy|pixel/i.test(navigator.userAgent));
}

/** The address may come from afar, and a page would run one that is a script. */
function phonePackage(address: string): string {
  const given = address.includes("/android") || address.endsWith(".apk") ? parseWebAddress(address) : null;
  return given?.href ?? (BrandConfig.downloadSiteUrl && `${BrandConfig.downloadSiteUrl}/download/android`);
}

function openPackage(address: string): void {
  const phone = getPhoneBridge();
  try {
    // The phone takes calls only on the object itself.
    if (phone?.openExternalDownload) return phone.openExternalDownload(address);
  } catch {
    // The page can load it as well.
  }
  location.assign(address);
}

/** A turn would end with its page. */
function reloadWhenIdle(): void {
  const stopFollowing = chatStore.subscribe(reload);
  reload();
  function reload(): void {
    if (chatStore.getState().busySessionId !== null) return;
    stopFollowing();
    location.assign(`${location.pathname}?updated=${Date.now()}`);
  }
}
