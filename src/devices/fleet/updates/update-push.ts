import { BrandConfig } from "#settings/brand-config.ts";
import { sendCloudCommand } from "../cloud/gateway-calls.ts";
import { nameOf } from "../fleet-core.ts";
import type { FleetCore, UpdateOperations } from "../fleet-types.ts";
import { canLookForUpdates } from "./update-check.ts";

/** A phone can load its new version when it is told to. On a computer, the owner installs it himself. */
export function takesUpdates({ os, endpoint }: { os: string; endpoint: string }): boolean {
  return os === "android" && endpoint.startsWith("cloud://") && canLookForUpdates();
}

export function createUpdatePush(core: FleetCore): Pick<UpdateOperations, "pushUpdateToSingleDevice"> {
  return {
    async pushUpdateToSingleDevice(device) {
      if (device.isThisDevice) return core.manager.selfUpdateThisDevice();
      const name = nameOf(device);
      core.update({ isPushingUpdate: true, lastStatusMessage: `🔄 Sending live silent update signal to "${name}" (${device.endpoint})...` });
      const downloadUrl = `${BrandConfig.downloadSiteUrl}/download/android`;
      const version = core.getState().centralUpdateStatus?.currentVersion ?? "1.0.0";
      const ok = await sendCloudCommand(core, device.id, "trigger_update", { downloadUrl, r2FallbackUrl: downloadUrl, version });
      const message = ok
        ? `📲 Sent live APK update push to "${name}"! If the app is open on your tablet it will prompt to update.`
        : `Could not reach "${name}" on LAN or Cloud Fleet Relay.`;
      core.update({ isPushingUpdate: false, lastStatusMessage: message });
      return { ok, message };
    },
  };
}
