import { parseWebAddress } from "#common/net/address.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { BrandConfig, isStoreBuild } from "#settings/brand-config.ts";
import type { FleetCore } from "../fleet-types.ts";
import { whenIdle } from "./follow-new-build.ts";
import type { UpdateOperations } from "./update-types.ts";

/** Whoever has asked for it hears of it first. */
const lastWordsMs = 2000;

export function createSelfUpdate(core: Pick<FleetCore, "update">): Pick<UpdateOperations, "selfUpdateThisDevice"> {
  return {
    async selfUpdateThisDevice(downloadUrl = "", source = "Fleet Hub") {
      const packageAddress = isPhoneApp() ? phonePackage(downloadUrl) : "";
      if (packageAddress) {
        openPackage(packageAddress);
        return { ok: true, message: `Downloading latest Vyra Bot Android APK update from ${source}...` };
      }
      const shell = getShellBridge();
      // To load the page anew would change nothing there.
      if (shell && !shell.fleetSelfUpdate) return { ok: false, message: "On this computer, its owner installs the new version." };
      if (shell?.fleetSelfUpdate) {
        core.update({ isPushingUpdate: true, lastStatusMessage: "🔄 Downloading latest update & preparing silent restart..." });
        // Wherever somebody says that it lies: the host takes only what its own folder or build leads to.
        const answer = await shell.fleetSelfUpdate().catch((error: unknown) => ({ ok: false, message: reasonOf(error) }));
        core.update({ isPushingUpdate: false, lastStatusMessage: answer.message });
        return answer;
      }
      const registrations = (await navigator.serviceWorker?.getRegistrations().catch(() => [])) ?? [];
      for (const registration of registrations) await registration.unregister().catch(() => false);
      setTimeout(() => whenIdle(() => location.assign(`${location.pathname}?updated=${Date.now()}`)), lastWordsMs);
      return { ok: true, message: "Reloading web/tablet app to latest version..." };
    },
  };
}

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
